/**
 * Gives Korean replies for unavailable script features, mostly with a substitute. Names such as
 * request.financial and input stay in Latin letters because users type them in code.
 */
export default {
  quandl: '외부 데이터셋은 지원하지 않습니다. 차트의 시세 데이터를 사용하세요.',
  dividends: '배당 데이터가 없습니다. 수정주가를 사용하세요.',
  splits: '주식 분할 데이터가 없습니다. 수정주가를 사용하세요.',
  earnings: '실적 발표 데이터가 없습니다. request.financial을 사용하세요.',
  economic: '스크립트에서는 경제 지표를 사용할 수 없습니다.',
  seed: '사용자 지정 데이터 소스는 지원하지 않습니다. 값을 input으로 전달하세요.',
  currencyRate: '환율 변환은 지원하지 않습니다. request.security로 통화쌍을 조회하세요.',
  nonStandardBar: '스크립트는 일반 봉만 요청할 수 있습니다. 차트에서 차트 유형을 바꾸세요.',
  importNotFound: '라이브러리를 찾을 수 없습니다. 경로를 확인하거나 함수를 스크립트에 복사하세요.',
}
