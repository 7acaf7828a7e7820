export default { mainAria: '메인 캔들 차트' }
