/**
 * Supplies the Korean text asking for a pause after failure.
 */
export default {
  cooldown: '이전 요청에 실패했습니다. 잠시 후 다시 시도하세요.',
}
