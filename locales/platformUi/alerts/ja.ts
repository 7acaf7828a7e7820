/**
 * Japanese alert wording. Here {threshold} comes before {condition}, so the cond entries start
 * with a particle: 100 and まで上昇 join as 100まで上昇. Reordering body would break that grammar. An exit
 * under long is a buy-back.
 */
export default {
  notifier: {
    title: 'アラート',
    body: '{name}が{threshold}{condition}（{value}）',
    bodyOfRule: '{name} · {rule}（{value}）',
    condAbove: 'まで上昇',
    condBelow: 'まで下落',
    condCross: 'を通過',
    fill: {
      strategy_entry: { long: '買いでエントリー', short: '売りでエントリー' },
      strategy_exit: { long: '買い戻しでエグジット', short: '売りでエグジット' },
    },
    desktopDisabled: 'システム通知は設定でオフになっています',
    desktopUnsupported: 'このブラウザーはシステム通知に対応していません',
    desktopPermissionDenied: '通知が許可されていません',
    emailNotSent: 'このサービスはメールを送信しません',
    webhookUrlEmpty: 'WebhookのURLを入力してください',
    webhookInvalidUrl: 'ユーザー名を含まないhttps://またはhttp://のURLを入力してください',
    webhookPrivateHost: 'Webhookには公開アドレスが必要です（ローカルやプライベートは不可）',
    webhookTimedOut: '受信側が時間内に応答しませんでした',
    webhookSecretLost: '署名シークレットを読み取れません。もう一度入力してください。',
  },
}
