/**
 * Simplified Chinese notice that scripts support no language but Pine.
 */
export default {
  pineOnly: '脚本只支持 Pine 语言。',
}
