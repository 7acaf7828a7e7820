/**
 * Supplies Simplified Chinese messages for alert sync, community script installs and WeChat
 * sign-in. The summary fragments are linked by a full-width semicolon, which needs no space after
 * it: 已上传 3 条，共 10 条；1 条冲突.
 */
export default {
  cloudAlert: {
    sessionUnavailable: '登录已失效，预警未同步',
    sessionUnavailableRelogin: '请重新登录后再同步预警',
    notReady: '预警同步尚未就绪',
    syncInProgress: '同步正在进行',
    ruleUnsupported: '服务未接受这条预警。请检查标的和条件；每个账号最多 500 条。',
    versionConflict: '已在其他设备上修改，现显示该版本。',
    rejected: '服务拒绝了同步',
    requestFailed: '预警同步失败',
    rulesUpToDate: '预警已是最新',
    rulesUpToDateWithSkipped: '{count} 条预警未被接受，其余已是最新',
    uploadSummary: '已上传 {accepted} 条，共 {cloud} 条',
    skippedSummary: '{count} 条未被接受',
    conflictSummary: '{count} 条冲突',
    joiner: '；',
  },
  community: {
    cloudRecordFailed: '脚本已导入本机，但安装记录未能上传',
  },
  wechat: { loginSuccess: '微信登录成功', loginFailed: '微信登录失败，请重试。' },
}
