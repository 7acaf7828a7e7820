export default {
  holdings: '보유 종목 기록',
  consent: '모델 사용 허용',
}
