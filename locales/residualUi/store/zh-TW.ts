/**
 * Traditional Chinese fallback names and error texts for sign-out, templates and chart imports;
 * {limit} is the most indicators one template holds.
 */
export default {
  logoutCredentialFailed: '無法清除本機的安全憑證，請重試或重新啟動應用程式',
  importedSuffix: '(匯入)',
  groupUnnamed: '未命名群組',
  templateUnnamed: '未命名範本',
  templateInvalidFormat: '無效的範本檔案格式',
  templateIncomplete: '範本資料不完整',
  templateTooLarge: '一個範本最多包含 {limit} 個指標',
  jsonParseFailed: 'JSON 解析失敗',
  exportParseFailed: '解析失敗',
  exportInvalidJson: '無效的 JSON 格式',
  exportInvalidFile: '不是有效的圖表匯出檔案',
}
