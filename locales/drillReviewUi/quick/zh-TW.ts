export default {
  notFound: '該題目已不存在',
  stillActive: '請先結束該題目',
}
