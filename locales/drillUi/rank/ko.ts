/**
 * Korean texts for places on the boards; the `reason` texts explain a lacking place.
 */
export default {
  title: '순위',
  info: '오늘, 이번 주, 이번 달 랭킹의 순위입니다.',
  infoAria: '순위 설명',
  rankN: '{n}위',
  none: '순위 없음',
  days: '{count}일',
  reasonNoName: '이름 없음',
  reasonOff: '참여 안 함',
  reasonDrawdown: '낙폭 초과',
  reasonNone: '성적 없음',
}
