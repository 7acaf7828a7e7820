/**
 * Traditional Chinese messages for alert edits; `unconfirmed` sends the user back to the list.
 */
export default {
  loginToManage: '登入後才能修改警示',
  changed: '這則警示剛剛有變動，請重新查看。',
  unconfirmed: '無法確認警示是否已修改，請重新查看列表。',
}
