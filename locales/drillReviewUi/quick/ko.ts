/**
 * Korean texts for the quick look; 3 trades with 2 won read 거래 3회, 2승 1패.
 */
export default {
  notFound: '이 문제가 더 이상 없습니다',
  stillActive: '먼저 문제를 종료하세요',
  loading: '문제를 불러오는 중…',
  loadFailed: '문제를 불러오지 못했습니다',
  summary: '거래 {count}회, {wins}승 {losses}패',
  openPlay: '차트에서 복기',
  chartAria: '문제의 캔들과 거래',
  legend: 'B는 매수, S는 매도, 색은 보유 기간입니다. 휠이나 두 손가락으로 확대할 수 있습니다.',
}
