/**
 * Traditional Chinese wording for market boards, with the same four keys.
 */
export default {
  delayed: '延遲',
  concept: '概念',
  previous: '上一頁',
  next: '下一頁',
}
