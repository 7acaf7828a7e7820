/**
 * Japanese connection limit wording. Both messages ask for another window to be closed before
 * reconnecting; durations have no spaces, as in 1時間30分.
 */
export default {
  title: 'リアルタイム接続数が上限に達しました',
  message: 'このウィンドウの価格更新は停止しています。ほかのウィンドウを閉じてから再接続してください。',
  messageWithLimit:
    '同時接続は1アカウントにつき{limit}件までのため、このウィンドウの価格更新は停止しています。ほかのウィンドウを閉じてから再接続してください。',
  client: 'クライアント',
  connected: '接続時間',
  reconnect: '再接続',
  clients: {
    web: 'ブラウザー',
    desktop: 'デスクトップ',
    mobile: 'スマートフォン',
  },
  duration: {
    seconds: '{n}秒',
    minutes: '{n}分',
    hoursMinutes: '{h}時間{m}分',
  },
}
