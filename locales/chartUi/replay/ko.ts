/**
 * Korean replay texts; the shell messages give two reasons for returning to the earlier timeframe,
 * no bars at this moment or none completed since training began.
 */
export default {
  shell: {
    timeframeNoHistory: '이 시점의 봉이 없어 이전 주기로 돌아갔습니다',
    timeframeTrainingUnfinished: '트레이닝 시작 후 완성된 봉이 없어 이전 주기로 돌아갔습니다',
  },
  title: '리플레이',
  recrop: '시작점 다시 선택',
  stepBack: '한 봉 뒤로',
  stepForward: '한 봉 앞으로',
  play: '재생',
  pause: '일시정지',
  speed: '재생 속도',
  jumpToDate: '날짜로 이동',
  exit: '리플레이 종료',
  lastBar: '마지막 봉입니다',
  coverTitle: '리플레이 중에는 숨김',
  coverHint: '이 차트에는 리플레이 이후의 시세가 표시됩니다.',
  buttonTooltip: '과거 차트를 한 봉씩 재생',
}
