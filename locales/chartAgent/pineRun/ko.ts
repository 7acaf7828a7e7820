/**
 * Korean label for the control that runs the script at hand.
 */
export default {
  runNow: '이 스크립트 실행',
}
