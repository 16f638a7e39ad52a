/** The hosted service among the providers of models, as the page names it. */
export const HOSTED_PROVIDER = 'quorl-cloud'
