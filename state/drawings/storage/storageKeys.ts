// Where the drawings are stored. This file stands apart, because the page's start reads it and not the drawings.

export const DRAWINGS_CACHE_KEY = 'drawingsMap-local-cache'
/** What a closing page, or one whose user was leaving, could not write into the cache any more. */
export const UNWRITTEN_KEY = 'drawings-unwritten'
/** For each instrument, the cloud revision that the cached list contains. */
export const REVISIONS_KEY = 'drawing-baselines'
/** What the cloud doesn't have yet. */
export const RECOVERY_KEY = 'drawing-recovery'
