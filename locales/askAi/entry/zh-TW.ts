/**
 * Traditional Chinese notices on a prepared question; `duringReplay` says current data cannot be
 * asked about.
 */
export default {
  afterAnswer: '目前的回答完成後，這個提問會放進輸入框',
  appended: '已接在你寫的內容後面',
  attachments: '輸入框裡還有先前加入的圖片',
  duringReplay: '重播期間無法詢問目前的資料',
  draftKept: '輸入框裡已有你的內容，所以沒有送出這個提問',
}
