/**
 * English texts while screenshots are read; `readingOne` serves a single picture and takes no
 * numbers.
 */
export default {
  reading: 'Reading picture {index} of {total}…',
  readingOne: 'Reading the picture…',
  useRead: 'Use what was read',
  maybeUnread: 'Some pictures may not have been read',
  underWay: 'Screenshots that are being read',
}
