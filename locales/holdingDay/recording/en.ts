export default {
  reading: 'Reading picture {index} of {total}…',
  readingOne: 'Reading the picture…',
  useRead: 'Use what was read',
  local: 'Pictures are read on this machine and not kept.',
}
