/** Of an element that the live bar may still take back. */
export const PROVISIONAL_ALPHA = 0.55
