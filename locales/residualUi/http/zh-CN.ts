/**
 * Words failed requests in Simplified Chinese; failedStatus with 500 reads "请求失败 (500)".
 */
export default {
  timeout: '请求超时，请稍后重试',
  network: '网络连接失败，请检查网络后重试',
  invalidResponse: '服务器返回了无效的响应格式',
  failedStatus: '请求失败 ({status})',
  failed: '请求失败',
  failedRetry: '请求失败，请稍后重试',
  accountFull: '账号的存储空间已满。请删除不再需要的内容后重试。',
}
