// Where the review is stored. This file stands apart, because the page's start reads it and not the review itself.

export const REVIEW_STORAGE_KEY = 'review-workspace-storage'
/** Followed by the id of a tab: what that tab has not written yet. */
export const UNSAVED_KEY = 'review-unsaved:'
export const LAST_WRITER_KEY = 'review-last-writer'
/** There while the service still has to be told something. */
export const OWED_KEY = 'review-owed'
