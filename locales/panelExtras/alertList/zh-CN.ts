/**
 * Simplified Chinese alert source names; {timeframe} joins the next word without a space.
 */
export default {
  unnamed: '未命名',
  scriptSource: '脚本 {name}',
  patternSource: '形态 {name}',
  divergence: '背离',
  divergenceTf: '{timeframe}背离',
  indicatorCross: '指标交叉',
  indicatorCrossTf: '{timeframe}指标交叉',
  drawing: '绘图',
  drawingSource: '绘图 {id}',
}
