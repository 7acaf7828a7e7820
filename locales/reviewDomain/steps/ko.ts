/**
 * Names the five review steps in Korean; the label is the subject, the title what to look at in
 * it.
 */
export default {
  market: {
    label: '시장',
    title: '시장 개요',
  },
  sector: {
    label: '섹터',
    title: '자금 흐름',
  },
  dragon: {
    label: '용호방',
    title: '큰손의 움직임',
  },
  news: {
    label: '뉴스',
    title: '주요 사건',
  },
  stock: {
    label: '관찰 종목',
    title: '관찰 종목 선별',
  },
}
