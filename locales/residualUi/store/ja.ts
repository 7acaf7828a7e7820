export default {
  logoutCredentialFailed: 'この端末からログイン情報を削除できませんでした。再試行するか、アプリを再起動してください。',
}
