/**
 * Supplies the Korean wording for the keyboard shortcut list, as label and description pairs found
 * by action key. Zooming in is explained as showing fewer bars and zooming out as showing more, so
 * the two descriptions must not be swapped when edited. The intraday and candle entry has a short
 * label naming both views, and its description makes clear that the candles meant are daily ones.
 * Second key bindings carry 보조 키 in brackets, which keeps them apart from the main entry when both
 * stand in one list. Replay steps are counted in bars, one back or one forward.
 */
export default {
  SHOW_SHORTCUTS: {
    label: '단축키 목록',
    description: '단축키 목록',
  },
  SHOW_SHORTCUTS_ALT: {
    label: '단축키 목록(보조 키)',
    description: '단축키 목록(보조 키)',
  },
  QUICK_SH_INDEX: {
    label: '상하이종합지수',
    description: '상하이종합지수',
  },
  QUICK_SZ_INDEX: {
    label: '선전성분지수',
    description: '선전성분지수',
  },
  TOGGLE_INTRADAY_CANDLE: {
    label: '당일 / 캔들',
    description: '당일 차트와 일봉 차트 전환',
  },
  OPEN_WATCHLIST_F6: {
    label: '관심종목 열기',
    description: '관심종목 열기',
  },
  OPEN_STOCK_PICKER_F7: {
    label: '종목 검색',
    description: '종목 선택 창 열기',
  },
  CYCLE_TIMEFRAME_F8: {
    label: '주기 전환',
    description: '자주 쓰는 주기를 차례로 전환',
  },
  OPEN_ORDERFLOW_F9: {
    label: '호가창 열기',
    description: '호가창 열기',
  },
  OPEN_FUNDAMENTALS_F10: {
    label: '종목 정보',
    description: '시세와 종목 정보 패널 열기',
  },
  CHART_TYPE_CANDLE: {
    label: '캔들 차트',
    description: '캔들 차트',
  },
  SCROLL_TO_LATEST: {
    label: '최신으로 이동',
    description: '최신으로 이동',
  },
  CHART_ZOOM_IN: {
    label: '확대',
    description: '확대해 봉을 적게 표시',
  },
  CHART_ZOOM_OUT: {
    label: '축소',
    description: '축소해 봉을 많이 표시',
  },
  CHART_PAN_LEFT: {
    label: '왼쪽으로 이동',
    description: '차트를 왼쪽으로 이동',
  },
  CHART_PAN_RIGHT: {
    label: '오른쪽으로 이동',
    description: '차트를 오른쪽으로 이동',
  },
  SCROLL_TO_EARLIEST: {
    label: '처음으로 이동',
    description: '가장 오래된 봉으로 이동',
  },
  TOGGLE_FULLSCREEN: {
    label: '전체 화면',
    description: '전체 화면',
  },
  HIDE_ALL_DRAWINGS: {
    label: '모든 드로잉 숨기기/표시',
    description: '모든 드로잉 숨기기/표시',
  },
  CURSOR: {
    label: '커서',
    description: '커서',
  },
  TREND_LINE: {
    label: '추세선',
    description: '추세선',
  },
  HORIZONTAL_LINE: {
    label: '수평선',
    description: '수평선',
  },
  FIB_RETRACEMENT: {
    label: '피보나치 되돌림',
    description: '피보나치 되돌림',
  },
  TEXT: {
    label: '텍스트',
    description: '텍스트',
  },
  UNDO: {
    label: '실행 취소',
    description: '실행 취소',
  },
  REDO: {
    label: '다시 실행',
    description: '다시 실행',
  },
  REDO_ALT: {
    label: '다시 실행(보조 키)',
    description: '다시 실행(보조 키)',
  },
  DELETE: {
    label: '선택 항목 삭제',
    description: '선택 항목 삭제',
  },
  DELETE_ALT: {
    label: '선택 항목 삭제(Backspace)',
    description: '선택 항목 삭제(Backspace)',
  },
  ESCAPE: {
    label: '현재 작업 취소',
    description: '현재 작업 취소',
  },
  TOGGLE_AI_PANEL: {
    label: '에이전트',
    description: '에이전트 표시 전환',
  },
  TRIGGER_AI_ANALYSIS: {
    label: '차트 분석',
    description: '에이전트에게 차트 해석 맡기기',
  },
  OPEN_INDICATOR_PICKER: {
    label: '지표 선택',
    description: '지표 선택',
  },
  OPEN_INDICATOR_PICKER_ALT: {
    label: '지표 선택(보조 키)',
    description: '지표 선택(보조 키)',
  },
  REPLAY_PLAY_PAUSE: {
    label: '재생/일시정지',
    description: '재생/일시정지',
  },
  REPLAY_STEP_BACKWARD: {
    label: '한 봉 뒤로',
    description: '한 봉 뒤로',
  },
  REPLAY_STEP_FORWARD: {
    label: '한 봉 앞으로',
    description: '한 봉 앞으로',
  },
  WATCHLIST_PREV: {
    label: '이전 관심종목',
    description: '이전 관심종목',
  },
  WATCHLIST_NEXT: {
    label: '다음 관심종목',
    description: '다음 관심종목',
  },
  WATCHLIST_ADD_CURRENT: {
    label: '관심종목에 추가',
    description: '관심종목에 추가',
  },
  RIGHT_PANEL_REVIEW: {
    label: '복기 열기',
    description: '복기 열기',
  },
  TOGGLE_EDITOR: {
    label: '스크립트 스튜디오',
    description: '스크립트 스튜디오',
  },
  SAVE_SCRIPT: {
    label: '스크립트 저장',
    description: '스크립트 저장',
  },
  RUN_SCRIPT: {
    label: '스크립트 실행',
    description: '스크립트 실행',
  },
}
