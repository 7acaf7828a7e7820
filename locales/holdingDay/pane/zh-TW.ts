/**
 * Traditional Chinese texts for the list of holdings; `deleted` sets no space before `{name}`.
 */
export default {
  empty: '尚無持股',
  emptyHint: '新增持股後，每天都能看到損益。',
  signIn: '登入後可查看價格。帳本儲存在本機。',
  today: '今日損益',
  total: '持股損益',
  quantity: '股數',
  value: '市值 / 現價',
  profit: '今日 / 持股',
  sold: '已出清',
  deleted: '已刪除{name}',
}
