/**
 * Korean labels and hints for block roles; the sort hint also says lower ranks are dropped.
 */
export default {
  scope: {
    label: '대상 종목',
    hint: '어떤 종목으로 시작할지',
  },
  filter: {
    label: '필터',
    hint: '조건에 맞는 종목만 남깁니다',
  },
  sort: {
    label: '정렬',
    hint: '순서대로 정렬해 상위만 남깁니다',
  },
  prompt: {
    label: '질문',
    hint: '알고 싶은 것을 내 말로 적습니다',
  },
}
