/**
 * Traditional Chinese notice that scripts support no language but Pine.
 */
export default {
  pineOnly: '腳本只支援 Pine 語言。',
}
