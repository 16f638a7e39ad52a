/** How pages in the app's languages name a field whose text is looked for, and sent to nobody. */
const SEARCHES = new RegExp(
  [
    ...[
      // "How did you find us?" is a question, and "What can we help you find?" is a search.
      '(?<!did you )search(?:es)?|(?<!were )searching|(?<!(?:did|do) you )find|finder|(?<!(?:ich|was|wie) )finden?|filters?|filtern|q',
      // "Such" is an English word, "Sucht" an illness, and who is a "Sucher" or "Suchender" can be written to.
      String.raw`such(?!e(?:r|nd)|t(?!ext|reffer))\p{L}+`,
      // "Produktsuche" and "durchsuchen", but no "Besuche", "Versuche", "Gesuche" or "Hilfeersuchen".
      String.raw`\p{L}+(?<!be|ge|ver|unter|auf|heim|(?<!\p{L})er|er(?=suchen))suchen?`,
      'busca(?:dor|ndo|r|s)?|búsqueda|pesquis(?:ar?|e)|recherche[rsz]?|cerca|cercare|ricerca',
      // Channels and people are called by what they do: "Post in #search".
    ].map((words) => String.raw`(?<![\p{L}#@])(?:${words})(?!\p{L})`),
    // A field without a label goes by the name that its form has for it.
    String.raw`^[\w.:$[\]-]*(?:(?<!re)search|finder)[\w.:$[\]-]*$`,
    // In Japanese what comes last counts.
    '(?<!#)(?:検索(?!.*への?(?:メッセージ|返信|コメント))|검색|搜索|查找)',
  ].join('|'),
  'iu',
)

/** One message is written, and several are searched. */
const WRITES =
  /(?<!\p{L})(?:message|comment|reply|feedback|(?:en|in)quiry|answer|describe|tell|chat with|post (?:in|to)|write(?! to (?:search|find|filter))|nachricht|kommentar|antwort|mensaje|comentario|respuesta|commentaire|réponse|messaggio|commento|risposta|mensagem|comentário|resposta)(?!\p{L})/iu

/** What comes first counts: "Message #search" and "Your reply to the search team", but "Search or type a message". */
export function isForSearch(name: string): boolean {
  const [searches, writes] = [name.search(SEARCHES), name.search(WRITES)]
  return searches !== -1 && (writes === -1 || searches < writes)
}
