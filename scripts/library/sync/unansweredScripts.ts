import { UnansweredUploads } from '#state/sync/UnansweredUploads.ts'

/** The scripts whose last upload got no reply, by their local ids. The service may hold them. */
export const unansweredScripts = new UnansweredUploads('script-unanswered-uploads')
