/**
 * Simplified Chinese reasons; inactive covers both delisting and an end of trading.
 */
export default {
  inactive: '{name} 已退市或停止交易，无法打开',
  notFound: '未找到 {name} 的行情',
}
