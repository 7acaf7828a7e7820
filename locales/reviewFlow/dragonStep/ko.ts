/**
 * Korean Dragon-Tiger list texts; empty covers both no entries and a list not yet published.
 */
export default {
  empty: '이날의 용호방이 비어 있거나 아직 공개되지 않았습니다',
  seats: '거래 창구',
  institution: '기관',
}
