/**
 * Supplies the Traditional Chinese text asking for a pause after failure.
 */
export default {
  cooldown: '上次請求失敗，請稍後重試。',
}
