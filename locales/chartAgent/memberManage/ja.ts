/**
 * Japanese texts for bulk drawing changes and settings changes. The price color phrases are
 * fragments without a final stop, so that 値動きの色：上昇は赤 reads as one line.
 */
export default {
  undoUnavailable: 'この変更はここから元に戻せません',
  drawing: {
    bulk: {
      removeType: '{type}をすべて削除：{count}件',
      removeAll: 'ここの描画をすべて削除：{count}件',
      updateType: '{type}をすべて変更（{count}件）：{changes}',
      updateAll: 'ここの描画をすべて変更（{count}件）：{changes}',
      note: 'チャートの「元に戻す」で戻せます。',
      outcome: '{count}件を変更',
    },
  },
  kind: {
    settings: '設定',
  },
  settings: {
    aria: '設定の変更',
    apply: '変更',
    undoTitle: '以前の設定に戻します',
    theme: 'テーマ：{theme}',
    priceColors: '値動きの色：{colors}',
    priceRedUp: '上昇は赤',
    priceGreenUp: '上昇は緑',
    priceCustom: '上昇{up}、下落{down}',
    chartType: 'チャートの種類：{type}',
  },
}
