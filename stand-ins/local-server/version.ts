/** What `uv tool list` names and `/health` answers: above the least that the app accepts. */
export const VERSION = '0.26.12.3.2'
