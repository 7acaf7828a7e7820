/**
 * Traditional Chinese labels around an answer, its price levels and its sources.
 * `level.resistance` uses 壓力, where Simplified Chinese has 阻力, so converting characters alone
 * would not do.
 */
export default {
  basis: '依據',
  keyLevels: '關鍵價位',
  markDisclaimer: '標記只是圖上的記號，不是建議。',
  marked: '已標記',
  undoMark: '復原標記',
  markOnChart: '標到圖上',
  locateLevel: '在圖上檢視',
  levelNotOnChart: '圖表上目前沒有這個價位',
  pivot: {
    current: '最新收盤',
  },
  level: {
    support: '支撐',
    resistance: '壓力',
    other: '其他',
  },
  levelSource: {
    inference: '推斷',
  },
  citation: '來源 {number}',
  sources: '來源',
  risks: '風險',
  expandMore: '再看 {count} 個',
  collapse: '收合',
}
