/**
 * English image texts; {index} tells otherwise identical open and remove labels apart.
 */
export default {
  aria: 'Images',
  view: 'Open image {index}',
  alt: 'Image {index}',
  remove: 'Remove image {index}',
  loading: 'Loading the image…',
  uploading: 'Uploading…',
  failed: 'Not uploaded',
  unavailable: 'The image cannot be shown',
}
