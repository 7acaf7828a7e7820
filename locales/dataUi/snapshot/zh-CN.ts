/**
 * Supplies the Simplified Chinese text asking for a pause after failure.
 */
export default {
  cooldown: '上次请求失败，请稍后重试。',
}
