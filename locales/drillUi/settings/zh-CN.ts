/**
 * Simplified Chinese board settings title and the prompt about unsaved profile text.
 */
export default {
  title: '上榜设置',
  bioDiscardTitle: '放弃对简介的修改？',
  bioDiscardMessage: '修改后的简介还没有保存。',
  bioDiscardConfirm: '放弃修改',
  bioDiscardCancel: '继续编辑',
}
