/**
 * Words the chart layout menu and chart pop-out in Traditional Chinese, keeping {label} and
 * {limit} as placeholders.
 */
export default {
  single: '單圖',
  canvasSplit: '圖表版面',
  canvasSplitCurrent: '圖表版面：{label}',
  popoutTooltip: '彈出圖表',
  popoutTooltipDetail: '在獨立視窗中開啟目前圖表',
  popoutInReplay: '回放和訓練中無法使用',
  popoutLimit: '最多可開啟 {limit} 個圖表視窗，請先關閉一個。',
  popoutFailed: '未能開啟圖表視窗，請重試。',
}
