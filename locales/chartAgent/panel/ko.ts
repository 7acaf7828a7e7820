export default {
  recoveryView: '답변 확인',
  recoveryStop: '기다리지 않기',
  recoveryStopTitle: '질문이 입력란으로 돌아갑니다.',
  dismiss: '닫기',
}
