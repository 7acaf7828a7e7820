/**
 * Korean waiting text for the Agent, ending in the same ellipsis character as English.
 */
export default {
  moduleLoading: '에이전트를 불러오는 중…',
}
