/**
 * Korean watchlist check texts; double quotes spare escaping the apostrophes around `{name}`.
 */
export default {
  question: '관심종목을 점검하고 오늘 눈에 띄는 움직임을 알려 줘',
  questionGroup: "관심 그룹 '{name}' 점검: 오늘 눈에 띄는 움직임을 알려 줘",
  entry: '관심종목 점검',
  hint: '많이 움직인 종목과 고점·저점 종목',
  menu: '무엇을 점검할까요?',
  all: '관심종목 전체',
}
