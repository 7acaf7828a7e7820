/**
 * Explains sync failures in Simplified Chinese; {limit} means scripts in tooMany and characters in
 * tooLong.
 */
export default {
  versionCopy: '{title}（云端版本）',
  authExpired: '登录已过期，脚本已保存在本机。重新登录后将继续同步。',
  network: '网络不可用，脚本已保存在本机。',
  server: '服务器暂时不可用，脚本已保存在本机。',
  failed: '脚本未能同步，已保存在本机。',
  tooMany: '仅保存在本机：{titles}。一个账号最多同步 {limit} 个脚本。',
  tooLong: '仅保存在本机：{titles}。一个脚本最多 {limit} 个字符。',
  malformed: '仅保存在本机：{titles}。请缩短名称、说明或标签。',
}
