export default {
  undoUnavailable: '无法从这里撤销这次更改',
}
