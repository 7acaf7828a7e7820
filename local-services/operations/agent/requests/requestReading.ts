/** Which of the two readings answers, as long as there are two. */
export const requestReading = { isNew: process.env['REQUEST_READING'] === 'new' }
