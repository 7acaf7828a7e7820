/**
 * Japanese text for saving an answer as a canvas; listSep needs no space, since 、 already
 * separates the items.
 */
export default {
  button: 'キャンバスに保存',
  pending: 'この回答をブロックの列に変えています…',
  unsavable: 'この回答はキャンバスに保存できません',
  inProgress: '回答が終わってから保存してください',
  notFound: 'その回答は見つかりませんでした',
  disabled: '振り返りキャンバスはまだ利用できません',
  failed: '保存できませんでした。しばらくしてから再試行してください',
  mobile: 'パソコンで保存してください',
  listSep: '、',
}
