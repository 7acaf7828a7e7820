/**
 * Korean texts for the group's QR card, from heading down to the scan hint.
 */
export default {
  title: '커뮤니티 참여',
  subtitle: '다른 사용자와 사용 경험을 나눌 수 있습니다.',
  imageAlt: '그룹 QR 코드',
  cardLabel: '공식 그룹',
  cardHint: '스캔하여 참여',
}
