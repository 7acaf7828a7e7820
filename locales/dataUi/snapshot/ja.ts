/**
 * Supplies the Japanese text asking for a pause after failure.
 */
export default {
  cooldown: '前回のリクエストに失敗しました。しばらくしてから再試行してください。',
}
