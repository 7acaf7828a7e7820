/**
 * Korean welcome texts; the particle 에 is attached to the product name without a space.
 */
export default {
  title: 'Kestrune에 오신 것을 환영합니다',
  description: '시세 확인과 분석, 복기를 위한 작업 공간입니다.',
  language: '표시 언어',
}
