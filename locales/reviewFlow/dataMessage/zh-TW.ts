/**
 * Traditional Chinese data notices; a comma joins {base} to the advice, making one sentence.
 */
export default {
  basePartial: '部分資料缺失',
  baseError: '資料載入失敗',
  baseStale: '顯示的是較早的資料',
  loginExpired: '{base}，請重新登入。',
  marketUnavailable: '{base}，該市場暫不可用。',
  serviceRetry: '{base}，將自動重試。',
  partialRetry: '{base}，將自動重試。',
}
