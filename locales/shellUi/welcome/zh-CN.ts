/**
 * Simplified Chinese welcome texts, summing up the workspace in one short line.
 */
export default {
  title: '欢迎使用 Kestrune',
  description: '看盘、分析和复盘的工作台。',
  language: '界面语言',
}
