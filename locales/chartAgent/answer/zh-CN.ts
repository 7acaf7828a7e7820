/**
 * Simplified Chinese labels around an answer, its price levels and its sources.
 * `levelSource.inference` tells the reader that a level was inferred, and `level.other` covers
 * neither support nor resistance.
 */
export default {
  basis: '依据',
  keyLevels: '关键价位',
  markDisclaimer: '标记只是图上的记号，不是建议。',
  marked: '已标记',
  undoMark: '撤销标记',
  markOnChart: '标到图上',
  locateLevel: '在图上查看',
  levelNotOnChart: '图表上目前没有这个价位',
  pivot: {
    current: '最新收盘',
  },
  level: {
    support: '支撑',
    resistance: '阻力',
    other: '其他',
  },
  levelSource: {
    inference: '推断',
  },
  citation: '来源 {number}',
  sources: '来源',
  risks: '风险',
  expandMore: '再看 {count} 个',
  collapse: '收起',
}
