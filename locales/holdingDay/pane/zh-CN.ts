/**
 * Simplified Chinese texts for the list of holdings; `deleted` sets no space before `{name}`.
 */
export default {
  empty: '暂无持仓',
  emptyHint: '添加持仓后，每天都能看到盈亏。',
  signIn: '登录后可查看价格。账本保存在本机。',
  today: '今日盈亏',
  total: '持仓盈亏',
  quantity: '数量',
  value: '市值 / 现价',
  profit: '今日 / 持仓',
  sold: '已清仓',
  deleted: '已删除{name}',
}
