/**
 * Korean heading that asks for an app update to keep using the agent.
 */
export default {
  title: '에이전트를 계속 사용하려면 앱을 업데이트하세요',
}
