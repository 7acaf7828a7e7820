/**
 * Simplified Chinese texts for a failed view. The copy-prefixed lines label parts of a plain-text
 * report: message and type inline, the stacks under headings.
 */
export default {
  "iconTitle": "错误",
  "title": "界面未能显示",
  "description": "请重试。如果问题反复出现，可刷新页面，或复制错误信息用于反馈。",
  "copyError": "复制错误信息",
  "copied": "已复制",
  "showStack": "查看详情",
  "hideStack": "收起详情",
  "unknownError": "未知错误",
  "stackWithComponentStack": "组件栈：{stack}",
  "copyMessage": "错误信息：{message}",
  "copyName": "错误类型：{name}",
  "copyCallStack": "调用栈：",
  "copyComponentStack": "组件栈：",
  "copyNone": "无"
}
