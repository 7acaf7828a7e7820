/**
 * Japanese voice input errors; failed and permissionDenied also tell the user what to do next.
 */
export default {
  failed: '録音がうまくいきませんでした。再試行してください。',
  empty: '音声が聞き取れませんでした',
  insecureContext: 'マイクを使うには安全な接続でこのページを開いてください',
  unsupported: 'このブラウザーでは録音できません',
  permissionDenied: 'マイクがブロックされています。ブラウザーの設定でこのページに許可してください。',
  noDevice: 'マイクが見つかりません',
}
