/**
 * Simplified Chinese messages for alert edits; `unconfirmed` sends the user back to the list.
 */
export default {
  loginToManage: '登录后才能修改预警',
  changed: '这条预警刚刚有变动，请重新查看。',
  unconfirmed: '无法确认预警是否已修改，请重新查看列表。',
}
