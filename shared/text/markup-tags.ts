const LOOKS =
  /<\/?(?:[abipsu]|center|del|details|div|em|font|hr|img|ins|kbd|mark|small|span|strong|su[bp]|summary)(?:\s[^<>=]*=[^<>]*|[\s/]*|\s+open\s*)>/gi

/**
 * Markup without the tags that only say how words look, or where they stand. The words stay, and what only
 * looks like a tag: "<your name>", or the middle of "a<b and c>d".
 */
export const withoutLooks = (markup: string): string => markup.replaceAll(LOOKS, '')

/** Comments are for nobody who reads. */
export const withoutComments = (markup: string): string =>
  markup.replaceAll(/<!--[^]*?(?:-->|$)/g, '')
