/**
 * Holds the Simplified Chinese texts for managing timeframes. The names in braces are slots and
 * must match the other languages, though their place in the sentence may differ.
 */
export default {
  "title": "周期",
  "custom": "自定义周期",
  "count": "数量",
  "unit": "单位",
  "add": "添加",
  "countError": "请输入 1 到 {max} 的整数。",
  "deleteAria": "删除 {label}",
  "deleteTitle": "删除周期",
  "deleteMessage": "使用 {label} 的图表将切换为日线。",
  "pinLimitToast": "最多固定 {limit} 个周期",
  "pinnedTip": "固定到工具栏",
  "unpinned": "取消固定",
  "unavailable": "不可用",
  "unsupportedTip": "当前标的不支持{label}",
  "short": {
    "minutes": "{count}分",
    "hours": "{count}小时",
    "1d": "日线",
    "1w": "周线",
    "1mo": "月线",
    "1q": "季线",
    "1y": "年线"
  }
}
