/**
 * Korean wording of the records entry; both texts are plain strings.
 */
export default {
  title: '내 기록',
  hint: '문제, 통계, 명예',
}
