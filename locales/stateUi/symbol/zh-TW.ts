/**
 * Traditional Chinese reasons; delisting is 下市 here, unlike the Simplified 退市.
 */
export default {
  inactive: '{name} 已下市或停止交易，無法開啟',
  notFound: '找不到 {name} 的行情',
}
