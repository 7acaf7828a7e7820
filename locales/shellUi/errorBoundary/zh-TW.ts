/**
 * Traditional Chinese texts for a failed view. copyCallStack and copyComponentStack hold no
 * placeholder, so they act as headings for text added after them.
 */
export default {
  "iconTitle": "錯誤",
  "title": "畫面未能顯示",
  "description": "請重試。若問題一再發生，可重新整理頁面，或複製錯誤資訊以便回報。",
  "copyError": "複製錯誤資訊",
  "copied": "已複製",
  "showStack": "查看詳情",
  "hideStack": "收合詳情",
  "unknownError": "未知錯誤",
  "stackWithComponentStack": "元件堆疊：{stack}",
  "copyMessage": "錯誤訊息：{message}",
  "copyName": "錯誤類型：{name}",
  "copyCallStack": "呼叫堆疊：",
  "copyComponentStack": "元件堆疊：",
  "copyNone": "無"
}
