/**
 * Korean model messages; (으)로 covers names with any final sound.
 */
export default {
  imageUnsupported: '{name} 모델은 이미지를 읽을 수 없습니다',
  switched: '{name}(으)로 전환했습니다',
}
