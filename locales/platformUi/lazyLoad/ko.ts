/**
 * Words load failures in Korean; 화면 after {label} keeps the particle fixed.
 */
export default {
  networkRetry: '{label} 화면을 불러오지 못했습니다. 네트워크를 확인한 후 다시 시도하세요.',
  reload: '새로고침',
  chart: '차트',
}
