/**
 * Traditional Chinese welcome texts, using 介面 for the interface in the language label.
 */
export default {
  title: '歡迎使用 Kestrune',
  description: '看盤、分析和複盤的工作台。',
  language: '介面語言',
}
