export default {
  notFound: '该题目已不存在',
  stillActive: '请先结束该题目',
}
