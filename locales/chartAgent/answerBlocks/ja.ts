/**
 * Japanese CSV source and date lines; `replay` says instruments cannot be changed meanwhile.
 */
export default {
  csv: {
    source: '出典：{sources}',
    asOf: '{asOf}時点',
  },
  instrument: {
    replay: 'リプレイ中は銘柄を変更できません',
    noChart: 'チャートが開かれていません',
  },
}
