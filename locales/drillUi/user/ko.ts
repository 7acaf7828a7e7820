/**
 * Korean texts for a player's page; `selfNote` speaks to the owner of the profile.
 */
export default {
  back: '뒤로',
  notFoundTitle: '참가자를 찾을 수 없습니다',
  notFoundHint: '계정이 삭제되었거나 링크가 오래되었습니다.',
  edit: '프로필 편집',
  selfNote: '다른 사람에게 이렇게 보입니다.',
  bioMore: '더 보기',
  bioLess: '접기',
  bioDisclaimer: '본인이 작성한 내용이며 조언이 아닙니다.',
  rewardDays: '수상 {count}일',
}
