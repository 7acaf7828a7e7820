/**
 * Supplies Japanese messages for alert sync, community script installs and WeChat sign-in. Summary
 * fragments carry no closing 。 because joiner links them with 、 as in 3件を送信、全10件、1件は未受理. The 500
 * limit is written into the text, not filled in.
 */
export default {
  cloudAlert: {
    sessionUnavailable: 'ログアウト中のため同期されていません',
    sessionUnavailableRelogin: 'アラートを同期するには再ログインしてください',
    notReady: 'アラートの同期はまだ始まっていません',
    syncInProgress: '同期を実行中です',
    ruleUnsupported: 'サービスがこのアラートを受け付けませんでした。銘柄と条件を確認してください（上限は500件）。',
    versionConflict: '別の端末で変更されたため、その内容を表示しています。',
    rejected: 'サービスが同期を拒否しました',
    requestFailed: 'アラートを同期できませんでした',
    rulesUpToDate: 'アラートは最新です',
    rulesUpToDateWithSkipped: '{count}件は未受理、ほかは最新です',
    uploadSummary: '{accepted}件を送信、全{cloud}件',
    skippedSummary: '{count}件は未受理',
    conflictSummary: '{count}件が競合',
    joiner: '、',
  },
  community: {
    cloudRecordFailed: 'スクリプトは取り込みましたが、利用数を記録できませんでした',
  },
  wechat: {
    loginSuccess: 'WeChatでログインしました',
    loginFailed: 'WeChatでログインできませんでした。再試行してください。',
  },
}
