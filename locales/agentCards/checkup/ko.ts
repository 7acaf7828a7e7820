export default {
  question: '관심종목을 점검하고 오늘 눈에 띄는 움직임을 알려줘',
  questionGroup: "관심 그룹 '{name}' 점검: 오늘 눈에 띄는 움직임을 알려줘",
}
