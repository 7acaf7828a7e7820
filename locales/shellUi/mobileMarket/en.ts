/**
 * English texts for opening an instrument's full data and for the wait meanwhile.
 */
export default {
  fullData: 'Full data',
  detailLoading: 'Loading the full data…',
}
