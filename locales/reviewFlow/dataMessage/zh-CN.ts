/**
 * Simplified Chinese data notices; a comma joins {base} to the advice, making one sentence.
 */
export default {
  basePartial: '部分数据缺失',
  baseError: '数据加载失败',
  baseStale: '显示的是较早的数据',
  loginExpired: '{base}，请重新登录。',
  marketUnavailable: '{base}，该市场暂不可用。',
  serviceRetry: '{base}，将自动重试。',
  partialRetry: '{base}，将自动重试。',
}
