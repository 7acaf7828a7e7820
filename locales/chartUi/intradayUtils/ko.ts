export default {
  price: '가격',
  average: '단순 평균',
  volume: '거래량',
  priceLabel: '가격: {value}',
  changeLabel: '등락률: {value}',
  avgLabel: '단순 평균: {value}',
  volumeLabel: '거래량: {value}',
}
