/**
 * Korean model notes; the noun 모델 after {name} keeps the particle right.
 */
export default {
  shared: '복기와 차트 에이전트가 함께 쓰는 설정입니다',
  slow: '캔버스에서 쓸 수 없음: 심층 추론을 끌 수 없어 너무 느립니다',
  instead: '캔버스는 {name} 모델로 작성합니다',
  noneInstead: '캔버스에서 쓸 수 없는 모델입니다. 다른 모델을 고르세요',
}
