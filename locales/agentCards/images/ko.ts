/**
 * Korean label for adding images; the noun carries no plural.
 */
export default {
  pick: '이미지 추가',
}
