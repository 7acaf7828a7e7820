/**
 * English texts for dropping screenshots; `{n}` counts the files left out, not those taken.
 */
export default {
  here: 'Drop screenshots of your positions here',
  heic: 'HEIC pictures cannot be read. Save them as JPEG or PNG.',
  imagesOnly: 'Only pictures can be read',
  ignored: 'Left out because they are no pictures: {n}',
}
