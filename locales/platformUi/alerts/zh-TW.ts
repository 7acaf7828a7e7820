/**
 * Traditional Chinese alert wording. bodyOfRule replaces condition and threshold with a ready
 * {rule} text. The webhook entries separate an empty address, a malformed one, a private host, a
 * timeout and an unreadable signing key.
 */
export default {
  notifier: {
    title: '警示',
    body: '{name} {condition} {threshold}，觸發時 {value}',
    bodyOfRule: '{name} · {rule}，觸發時 {value}',
    condAbove: '升至',
    condBelow: '跌至',
    condCross: '穿越',
    fill: {
      strategy_entry: { long: '進場買進', short: '進場放空' },
      strategy_exit: { long: '出場回補', short: '出場賣出' },
    },
    desktopDisabled: '系統通知已在設定中關閉',
    desktopUnsupported: '此瀏覽器不支援系統通知',
    desktopPermissionDenied: '未取得通知權限',
    emailNotSent: '本機服務不寄送郵件',
    webhookUrlEmpty: '請輸入 Webhook 網址',
    webhookInvalidUrl: '請輸入以 https:// 或 http:// 開頭、不含帳號密碼的網址',
    webhookPrivateHost: 'Webhook 須使用公開網址，不能是本機或內部網路位址',
    webhookTimedOut: '接收方未及時回應',
    webhookSecretLost: '無法讀取簽章金鑰，請重新輸入。',
  },
}
