/**
 * Korean texts for the shortcut list; the colon lets {note} follow without a particle.
 */
export default {
  title: '단축키',
  description: '모든 단축키와 현재 키입니다.',
  all: '전체',
  or: '또는',
  webConflict: '브라우저가 사용하는 키입니다: {note}',
}
