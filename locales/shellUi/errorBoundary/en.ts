/**
 * English texts for a view that failed to render, on screen and in the copied report. {stack}
 * follows its colon directly, so a space or line break must come with the value.
 */
export default {
  "iconTitle": "Error",
  "title": "This view could not be shown",
  "description": "Try again. If it keeps happening, reload the page or copy the details to report it.",
  "copyError": "Copy details",
  "copied": "Copied",
  "showStack": "Show details",
  "hideStack": "Hide details",
  "unknownError": "Unknown error",
  "stackWithComponentStack": "Component stack:{stack}",
  "copyMessage": "Message: {message}",
  "copyName": "Type: {name}",
  "copyCallStack": "Call stack:",
  "copyComponentStack": "Component stack:",
  "copyNone": "None"
}
