/**
 * Traditional Chinese texts for looking up an overdue answer; the recovery keys name the lookup's
 * states.
 */
export default {
  recoveryView: '檢視結果',
  recoveryStop: '不再等待',
  recoveryStopTitle: '問題會回到輸入框。',
  dismiss: '關閉',
  back: '返回',
  recovery: {
    polling: '正在尋找回答…',
    timed_out: '回答還沒有到。',
    gone: '伺服器上沒有這個問題。',
    failed: '這個問題沒有得到回答。',
    unconfirmed: '還不確定這個問題是否得到了回答。',
  },
}
