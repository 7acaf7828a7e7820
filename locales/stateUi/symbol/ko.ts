/**
 * Korean reasons; 종목 after {name} keeps the following particle fixed for any name.
 */
export default {
  inactive: '{name} 종목은 상장 폐지되었거나 거래가 종료되어 열 수 없습니다',
  notFound: '{name} 종목의 시세를 찾을 수 없습니다',
}
