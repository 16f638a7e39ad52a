/** What German spreadsheet programs call the functions that people use most. No file can hold these names. */
const NAMES: ReadonlyMap<string, string> = new Map(
  `ABRUNDEN ROUNDDOWN, ANZAHL COUNT, ANZAHL2 COUNTA, AUFRUNDEN ROUNDUP, DATUM DATE, GANZZAHL INT, HEUTE TODAY,
  JAHR YEAR, JETZT NOW, KGRÖSSTE LARGE, KKLEINSTE SMALL, LÄNGE LEN, LINKS LEFT, MITTELWERT AVERAGE,
  MITTELWERTWENN AVERAGEIF, MONAT MONTH, NICHT NOT, ODER OR, RANG RANK, RECHTS RIGHT, REST MOD, RMZ PMT,
  RUNDEN ROUND, SUMME SUM, SUMMENPRODUKT SUMPRODUCT, SUMMEWENN SUMIF, SUMMEWENNS SUMIFS, SVERWEIS VLOOKUP,
  TAG DAY, TEIL MID, UND AND, VERGLEICH MATCH, VERKETTEN CONCATENATE, WENN IF, WENNFEHLER IFERROR,
  WVERWEIS HLOOKUP, XVERWEIS XLOOKUP, ZÄHLENWENN COUNTIF, ZÄHLENWENNS COUNTIFS`
    .split(',')
    .map((pair): [string, string] => {
      const [german = '', english = ''] = pair.trim().split(' ')
      return [german, english]
    }),
)

/** The German names in some formulas, each with the one that it has in a file. */
export const englishNames = (formulas: string): readonly (readonly [string, string])[] =>
  [...new Set(formulas.toUpperCase().match(/[\p{L}\d]+(?=\()/gu))].flatMap((name) => {
    const english = NAMES.get(name)
    return english ? [[name, english] as const] : []
  })
