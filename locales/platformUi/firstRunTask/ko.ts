/**
 * Korean wording for the introductory checklist, with the same task and category keys as the other
 * languages. The done entry begins with a comma and a space to follow a label, giving 종목 열기, 완료.
 * Passing 15 to showAll gives 전체 15개 보기. The dismiss text means later and neverShow means not
 * again, so exchanging them would mislead the user. Hints state facts about features, such as nine
 * charts at most and replay bar by bar, and need changing along with them.
 */
export default {
  title: '시작하기',
  intro: '항목을 선택하면 조작할 위치를 알려 줍니다.',
  allDone: '모두 완료했습니다.',
  done: ', 완료',
  showAll: '전체 {count}개 보기',
  dismiss: '나중에',
  neverShow: '다시 보지 않기',
  categories: {
    beginner: '기본',
    expert: '응용',
    advanced: '고급',
  },
  tasks: {
    pickStock: {
      label: '종목 열기',
      description: '이름이나 코드로 검색',
    },
    addWatchlist: {
      label: '관심종목 추가',
      description: '가격을 항상 확인',
    },
    viewMarket: {
      label: '시장 보기',
      description: '차트 종목의 지표, 뉴스와 자금 흐름',
    },
    tryAi: {
      label: '에이전트에게 질문',
      description: '차트 설명 듣기',
    },
    drawTrendline: {
      label: '추세선 그리기',
      description: '도구를 고르고 두 지점 클릭',
    },
    addIndicator: {
      label: '지표 추가',
      description: 'RSI, 볼린저 밴드 등',
    },
    createAlert: {
      label: '시세 알림 만들기',
      description: '가격에 도달하면 알림',
    },
    tryMultiscreen: {
      label: '여러 차트 보기',
      description: '최대 9개까지 배치',
    },
    useReplay: {
      label: '리플레이하기',
      description: '과거 흐름을 봉 단위로 재생',
    },
    openReviewWorkspace: {
      label: '하루 복기하기',
      description: '보유 종목, 메모, 내일 계획',
    },
    openOrderflow: {
      label: '오더플로우 열기',
      description: '매수와 매도 체결 확인',
    },
    viewDragonList: {
      label: '용호방 보기',
      description: '당일 매매 상위 확인',
    },
    tryInvertScale: {
      label: '가격축 반전',
      description: '같은 흐름을 뒤집어 보기',
    },
    tryReverse: {
      label: '전략 순위 보기',
      description: '한 종목에서 여러 전략 백테스트',
    },
    runTemplate: {
      label: '템플릿 실행',
      description: '준비된 전략으로 시작',
    },
  },
}
