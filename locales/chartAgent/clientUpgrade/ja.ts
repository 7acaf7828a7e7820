/**
 * Japanese heading that asks for an app update to keep using the agent.
 */
export default {
  title: 'エージェントを使い続けるにはアプリを更新してください',
}
