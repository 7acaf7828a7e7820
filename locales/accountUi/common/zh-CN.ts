/**
 * Simplified Chinese texts for unsaved changes, help labels and failed requests. The hint and the
 * buttons are shared by signing out, closing and reloading. `{name}` is a placeholder.
 */
export default {
  exitGuard: {
    badge: '未保存',
    logoutTitle: '退出登录前保存？',
    logoutDescription: '即将退出登录，但还有修改未保存。',
    closeTitle: '关闭前保存？',
    closeDescription: '窗口即将关闭，但还有修改未保存。',
    reloadTitle: '刷新前保存？',
    reloadDescription: '页面即将刷新，但还有修改未保存。',
    hint: '放弃的修改无法恢复。',
    cancel: '取消',
    discard: '放弃修改',
    saveAndContinue: '保存并继续',
    saveFailed: '内容未能保存，仍保持打开',
  },
  indicatorTooltip: {
    helpAria: '{name} 的说明',
  },
  apiError: {
    tooManyRequests: '操作过于频繁，请稍后重试。',
    serverError: '服务器出错，请稍后重试。',
    networkFailed: '无法连接服务器，请检查网络。',
    generic: '请求失败',
  },
}
