/**
 * Words the chart layout menu and chart pop-out in Simplified Chinese, keeping {label} and {limit}
 * as placeholders.
 */
export default {
  single: '单图',
  canvasSplit: '图表布局',
  canvasSplitCurrent: '图表布局：{label}',
  popoutTooltip: '弹出图表',
  popoutTooltipDetail: '在独立窗口中打开当前图表',
  popoutInReplay: '回放和训练中不可用',
  popoutLimit: '最多可打开 {limit} 个图表窗口，请先关闭一个。',
  popoutFailed: '未能打开图表窗口，请重试。',
}
