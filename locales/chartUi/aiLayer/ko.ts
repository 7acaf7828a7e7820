/**
 * Korean texts for the Agent's marks; {count} must stay in both titles.
 */
export default {
  aria: '에이전트 표시',
  title: '에이전트 표시 {count}',
  titleHidden: '에이전트 표시 {count}, 숨김',
  hide: '에이전트 표시 숨기기',
  show: '에이전트 표시 보기',
  clear: '에이전트 표시 지우기',
  clearConfirm: '다시 클릭하면 지워집니다',
  clearHistory: '에이전트 표시 지우기',
}
