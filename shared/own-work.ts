/** What the app says in the name of somebody who brings something of their own. */

export const OWN_WORK_INSTRUCTION =
  "Start right away with sensible assumptions and tell me what you assumed. Don't ask me questions first."

/** In place of a job, when somebody brings something without one. */
export const OWN_WORK_LEAD =
  "Here's something from my work. Take a useful first step with it and tell me what you did, then suggest two or three things you could do next."
