/**
 * Simplified Chinese fallback names and error texts for sign-out, templates and chart imports;
 * {limit} is the most indicators one template holds.
 */
export default {
  logoutCredentialFailed: '本地安全凭据无法清除，请重试或重启客户端',
  importedSuffix: '(导入)',
  groupUnnamed: '未命名分组',
  templateUnnamed: '未命名模板',
  templateInvalidFormat: '无效的模板文件格式',
  templateIncomplete: '模板数据不完整',
  templateTooLarge: '一个模板最多包含 {limit} 个指标',
  jsonParseFailed: '解析 JSON 失败',
  exportParseFailed: '解析失败',
  exportInvalidJson: '无效的 JSON 格式',
  exportInvalidFile: '不是有效的图表导出文件',
}
