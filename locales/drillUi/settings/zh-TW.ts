/**
 * Traditional Chinese board settings title and the prompt about unsaved profile text.
 */
export default {
  title: '上榜設定',
  bioDiscardTitle: '放棄對簡介的修改？',
  bioDiscardMessage: '修改後的簡介還沒有儲存。',
  bioDiscardConfirm: '放棄修改',
  bioDiscardCancel: '繼續編輯',
}
