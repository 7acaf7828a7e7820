export default {
  label: '符合的標的',
  searching: '搜尋中…',
  noMatch: '沒有符合的標的',
}
