/**
 * Traditional Chinese alert source names; unnamed covers a missing name, and drawings show {id}.
 */
export default {
  unnamed: '未命名',
  scriptSource: '腳本 {name}',
  patternSource: '型態 {name}',
  divergence: '背離',
  divergenceTf: '{timeframe}背離',
  indicatorCross: '指標交叉',
  indicatorCrossTf: '{timeframe}指標交叉',
  drawing: '繪圖',
  drawingSource: '繪圖 {id}',
}
