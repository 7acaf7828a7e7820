export default {
  catalog: {
    notSaved: '脚本未能保存，请重试。',
    originalMissing: '原脚本已不存在，请另存为新脚本。',
    writeNotStarted: '修改未能保存，请重试。',
  },
  runner: {
    cancelled: '脚本运行已取消',
    notReady: '脚本编辑器尚未就绪，请重试。',
  },
}
