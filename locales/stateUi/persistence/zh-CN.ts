/**
 * Simplified Chinese messages for workspace storage and sync trouble. Each one separates what is
 * kept from what is not, so that distinction must survive rewording; {count} belongs to
 * scriptsNotSynced.
 */
export default {
  namespaceMigrationFailed: '登录前的工作区未能完整迁入账号，数据没有丢失。请刷新页面后重新登录。',
  scriptsNotSynced: '本机的 {count} 个脚本数量过多，未迁入账号。它们仍保存在本机，退出登录后可查看和导出。',
  legacyCleanupFailed: '旧数据未能清理，工作区暂未打开。已保存的内容没有改动，请重试。',
  schemaUpgradeFailed: '已保存的工作区未能打开，数据仍在本机。请重试，或先关闭其他 Kestrune 标签页。',
  installedScriptsNotSynced: '已安装的脚本总体积过大，无法同步，仅保存在本机。',
  drawingSetsNotSynced: '绘图组合总体积过大，无法同步，仅保存在本机。',
  storageFull: '存储空间已满，最新的改动未能保存。之前保存的内容不受影响。请删除不再需要的脚本或模板。',
  diskFull:
    '数据文件夹所在的磁盘已满，新的改动暂时无法保存到账号。已保存的内容不受影响。清理磁盘空间后会自动恢复同步。',
  nothingKept: '浏览器禁止了本地存储，关闭页面后改动不会保留。如需保留，请允许本站保存数据。',
}
