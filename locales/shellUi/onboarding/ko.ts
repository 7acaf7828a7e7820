/**
 * Korean texts for the three questions. Each block keeps its question under label beside the
 * answers, so answer keys must stay stable while their wording may change.
 */
export default {
  title: '세 가지 질문',
  subtitle: '모든 질문은 선택 사항이며 답변은 이 기기에만 저장됩니다.',
  experience: {
    label: '매매 경력은 얼마나 되나요?',
    beginner: '1년 미만',
    intermediate: '1~5년',
    veteran: '5년 이상',
  },
  market: {
    label: '가장 자주 보는 시장은 어디인가요?',
    aShares: '중국 A주',
    overseas: '기타 주식',
    futures: '선물 및 외환',
    crypto: '가상자산',
  },
  referralSource: {
    label: 'Kestrune을 어디에서 알게 되었나요?',
    friend: '지인 추천',
    search: '검색',
    social: '소셜 미디어',
    other: '기타',
  },
  referralOtherPlaceholder: '어디였나요?',
  skip: '건너뛰기',
  submit: '답변 저장',
  submitting: '저장 중…',
  submitFailed: '답변을 저장하지 못했습니다',
}
