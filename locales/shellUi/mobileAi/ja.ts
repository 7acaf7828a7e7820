/**
 * Japanese waiting text for the Agent, whose name is translated into katakana here.
 */
export default {
  moduleLoading: 'エージェントを読み込み中…',
}
