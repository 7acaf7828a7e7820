/**
 * Simplified Chinese texts for looking up an overdue answer; the recovery keys name the lookup's
 * states.
 */
export default {
  recoveryView: '查看结果',
  recoveryStop: '不再等待',
  recoveryStopTitle: '问题会回到输入框。',
  dismiss: '关闭',
  back: '返回',
  recovery: {
    polling: '正在查找回答…',
    timed_out: '回答还没有到。',
    gone: '服务器上没有这个问题。',
    failed: '这个问题没有得到回答。',
    unconfirmed: '还不确定这个问题是否得到了回答。',
  },
}
