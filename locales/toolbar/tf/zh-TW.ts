/**
 * Holds the Traditional Chinese texts for managing timeframes. The names in braces are slots and
 * must match the other languages, though their place in the sentence may differ.
 */
export default {
  "title": "週期",
  "custom": "自訂週期",
  "count": "數量",
  "unit": "單位",
  "add": "新增",
  "countError": "請輸入 1 到 {max} 的整數。",
  "deleteAria": "刪除 {label}",
  "deleteTitle": "刪除週期",
  "deleteMessage": "使用 {label} 的圖表將切換為日線。",
  "pinLimitToast": "最多釘選 {limit} 個週期",
  "pinnedTip": "釘選到工具列",
  "unpinned": "取消釘選",
  "unavailable": "無法使用",
  "unsupportedTip": "目前標的不支援{label}",
  "short": {
    "minutes": "{count}分",
    "hours": "{count}小時",
    "1d": "日線",
    "1w": "週線",
    "1mo": "月線",
    "1q": "季線",
    "1y": "年線"
  }
}
