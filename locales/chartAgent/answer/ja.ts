/**
 * Japanese labels around an answer, its price levels and its sources. `citation` numbers a single
 * source, so {number} 2 gives 出典 2, while `sources` heads them without a number.
 */
export default {
  basis: '根拠',
  keyLevels: '節目の価格',
  markDisclaimer: 'マークはチャート上の目印で、助言ではありません。',
  marked: 'マーク済み',
  undoMark: 'マークを取り消す',
  markOnChart: 'チャートに表示',
  locateLevel: 'チャートで見る',
  levelNotOnChart: 'この価格は現在チャートにありません',
  pivot: {
    current: '直近の終値',
  },
  level: {
    support: '支持線',
    resistance: '抵抗線',
    other: 'その他',
  },
  levelSource: {
    inference: '推定',
  },
  citation: '出典 {number}',
  sources: '出典',
  risks: 'リスク',
  expandMore: 'あと{count}件を表示',
  collapse: '折りたたむ',
}
