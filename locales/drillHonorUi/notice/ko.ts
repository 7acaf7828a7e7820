/**
 * Words the Korean award notice; join ends both parts with periods.
 */
export default {
  view: '보기',
  join: '{first}. {second}.',
  several: '새 명예와 보상 {count}개',
  honor: '새 명예: {name}',
  dialogTitle: '새로 얻은 명예',
  dialogHonors: '명예',
  dialogRewards: '보상',
  close: '닫기',
}
