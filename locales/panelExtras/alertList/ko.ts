/**
 * Korean alert source names; the Tf entries put {timeframe} first, as in 일봉 다이버전스.
 */
export default {
  unnamed: '이름 없음',
  scriptSource: '스크립트 {name}',
  patternSource: '패턴 {name}',
  divergence: '다이버전스',
  divergenceTf: '{timeframe} 다이버전스',
  indicatorCross: '지표 교차',
  indicatorCrossTf: '{timeframe} 지표 교차',
  drawing: '드로잉',
  drawingSource: '드로잉 {id}',
}
