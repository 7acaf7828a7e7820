/**
 * Korean wording for market boards, with labels for paging between pages.
 */
export default {
  delayed: '지연',
  concept: '테마',
  previous: '이전 페이지',
  next: '다음 페이지',
}
