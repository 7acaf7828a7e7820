/**
 * Simplified Chinese model notes; {name} is the substitute the canvas writes with.
 */
export default {
  shared: '复盘和图表 Agent 共用这个选择',
  slow: '画布不支持：深度推理关不掉，太慢',
  instead: '画布会用 {name} 写',
  noneInstead: '画布不支持这个模型，请换一个',
}
