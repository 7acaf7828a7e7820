/**
 * Simplified Chinese wording for market boards; 概念 labels the concept grouping.
 */
export default {
  delayed: '延迟',
  concept: '概念',
  previous: '上一页',
  next: '下一页',
}
