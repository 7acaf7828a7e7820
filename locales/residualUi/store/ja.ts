/**
 * Japanese fallback names and error texts for sign-out, templates and chart imports. The
 * full-width brackets of importedSuffix need no space before them; {limit} is the indicator
 * maximum.
 */
export default {
  logoutCredentialFailed: 'この端末からログイン情報を削除できませんでした。再試行するか、アプリを再起動してください。',
  importedSuffix: '（インポート）',
  groupUnnamed: '名称未設定のグループ',
  templateUnnamed: '無題のテンプレート',
  templateInvalidFormat: 'テンプレートのファイルではありません',
  templateIncomplete: 'テンプレートのデータが不完全です',
  templateTooLarge: 'テンプレートに含められるインジケーターは{limit}個までです',
  jsonParseFailed: 'JSONを解析できませんでした',
  exportParseFailed: 'ファイルを解析できませんでした',
  exportInvalidJson: 'JSONの形式が正しくありません',
  exportInvalidFile: 'チャートのエクスポートファイルではありません',
}
