/**
 * Japanese panel texts for recovering a late answer; timed_out says not yet, gone says the
 * question is unknown to the server.
 */
export default {
  recoveryView: '回答を確認',
  recoveryStop: '待つのをやめる',
  recoveryStopTitle: '質問は入力欄に戻ります。',
  dismiss: '閉じる',
  back: '戻る',
  recovery: {
    polling: '回答を探しています…',
    timed_out: '回答はまだ届いていません。',
    gone: 'サーバーにこの質問がありません。',
    failed: 'この質問には回答がありませんでした。',
    unconfirmed: 'この質問に回答があったかどうかを確認できません。',
  },
}
