/**
 * Traditional Chinese search texts; the notice says even familiar codes are fictional.
 */
export default {
  label: '符合的標的',
  searching: '搜尋中…',
  noMatch: '沒有符合的標的',
  invented: '這裡的公司都是虛構的，你熟悉的代碼也不例外。',
  failed: '搜尋失敗',
}
