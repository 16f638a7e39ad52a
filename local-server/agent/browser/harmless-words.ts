/** What a button may say that commits nobody, in the languages of the app. What isn't here is asked about. */

interface Words {
  /** They show, search or sort, whatever comes after them: "Show 12 reviews". */
  readonly first?: string
  /** The same where the verb comes last: "12 Bewertungen anzeigen". */
  readonly last?: string
  /** Harmless in any company of each other, so "account" is none: "Close" stands here. */
  readonly parts: string
  /** Harmless only where nothing else is said. */
  readonly whole: string
  /** Harmless beside the word "cookies". */
  readonly consent: string
}

/**
 * Each list holds fragments of regular expressions, which anyOf splits at the bars and merges
 * across languages, so a word added for one language counts whatever language the page is in. A
 * bar within brackets stays inside its word only if no further opening bracket comes before the
 * closing one. A bar too many at either end makes an empty word; in "whole", that would let a
 * button without a name pass as harmless. Names are tested after NFKC, so a fullwidth comma or
 * bracket written here would match nothing. The keys also go to Intl.DateTimeFormat, which throws
 * on a malformed tag while the module loads.
 */
const WORDS: Readonly<Record<string, Words>> = {
  en: {
    first: String.raw`
      track (?:order|package|parcel|shipment|delivery|my|your)|next(?! day)|previous|more|
      all(?! in(?!\p{L}))|how|what.s|what (?:is|are)|why|where|latest|most|similar|related|recommended|
      listen|use (?:my )?(?:current )?location|open in|calculate|estimate|group by|items per page|
      rows per page|step \d+|go back|enlarge|shrink|show(?! publicly)|view|see|expand|collapse|
      sort(?! out)|sorted|filter|search|find|preview|browse|explore|discover|compare|read|zoom|scroll|play|
      edit|download|go to|back to|return to (?:home|search|results|list|shop|store|site|the)|skip to|
      jump to|continue to|learn (?:more|about)|more (?:about|info|information|on|from|like)|
      check (?:availability|prices?|status)
    `,
    parts: String.raw`
      close (?:alert|notice|tip)|fast forward|answers|open (?:file|folder|document|link|image|user menu)|
      choose files?|
      (?:product|delivery|shipping|fare|return|store|room|account|contact|company|event|job|course) (?:info(?:rmation)?|options|details)|
      recently viewed|earlier (?:trains|flights|connections)|later (?:trains|flights|connections)|
      (?:line|word) wrap|split|unified|unfold|fold|(?:show|hide|toggle|reveal) password(?: visibility)?|
      reset (?:zoom|view|map|dates?)|homepage|close this (?:dialog|window|message|banner|notice|ad)|
      dismiss (?:alert|notification|message|banner|notice)|skip (?:this step|for now)|
      (?:watch|play) (?:the )?(?:video|trailer|demo)|expanded|query|miniplayer|non.essential|recommended|
      print this page|help with this page|move (?:forward|backward)|month\.?|i|closed captions|transcript|
      voice|by voice|image search|lens|advanced|search|older|newer|recent|top|inbox|new tab|none|
      theat(?:re|er)|subtitle|cc|ads|intro|recap|autoplay|playback|speed|quality|track|song|lyrics|queue|
      shuffle|repeat|rewind|seconds|add (?:dates?|filters?)|clear (?:dates?|search|selection|input|text)|
      one.way|round.trip|return trip|depart|departure|arrival|travell?ers?|passengers?|class|stops|
      categor(?:y|ies)|departments?|brands?|ratings?|stars|description|specifications?|specs|features|
      ingredients|dimensions|materials?|accessibility|contrast|text|font|contents|tools|appearance|layout|
      wide|narrow|width|layers?|satellite|terrain|traffic|transit|directions|current|my|statement|
      transactions|balance|activity|custom|range|columns?|rows?|export (?:csv|pdf|excel)|fit|screen|step|
      steps|skip|messages?|message list|older messages|translation|original|light|system|automatic|high|
      low|full|article|articles|news|sections?|chapters?|episodes?|tags?|tabs?|window|hint|tour|legend|
      guide|faq|opening hours|hours|nearby|catalog(?:ue)?|new in|women|men|kids|us|uk|eur|usd|gbp|xs|xl|
      xxl|xxxl|emoji|emojis|gifs?|code|preview|agenda|timeline|places|videos|shorts|media|maps|books|
      shopping results|per|with|without|no|is|it|you|refine|rows|random|raw|blame|copy permalink|print all|
      upload files?|attach files?|next|previous|prev|first|last|back|backward|continue|more|less|close|
      open|hide|toggle|switch|change|select|choose|pick|deselect|load|refresh|reload|menu|menus|submenu|
      navigation|sidebar|drawer|dialog|modal|popup|pop-up|overlay|panel|pane|banner|toolbar|tooltip|ad|
      advert|details?|info|information|overview|summary|filters?|sorting|options?|settings?|preferences|
      view|views|map|list|grid|table|chart|gallery|carousel|slideshow|slides?|images?|photos?|pictures?|
      video|trailer|audio|captions|subtitles|sound|volume|mute|unmute|pause|full ?screen|calendar|dates?|
      time|day|days|week|month|year|today|tomorrow|yesterday|morning|afternoon|evening|hour|minutes?|am|pm|
      st|nd|rd|th|page|pages|of|results?|reviews?|comments|replies|notifications|help|faqs?|language|
      languages|currency|country|region|location|theme|mode|dark|english|size|small|medium|large|colou?r|
      black|white|red|blue|green|grey|gray|quantity|increase|decrease|increment|decrement|adults?|children|
      guests?|rooms?|left|right|to (?:the )?top|bottom|home|main|primary|site|the|a|an|to|on|at|for|from|
      by|all|as|or|and|your|reading|shopping|browsing|exploring|available|unavailable|selected|collapsed|
      newest|oldest|popular|relevance|(?:order|purchase|search|browsing|watch|version|payment) history|
      sort order|(?:order|flight|payment|product|booking|trip|shipping|contact) details|
      (?:apply|clear|reset|remove|update) (?:all )?(?:filters?|search|selection|sorting)|
      shopping (?:cart|bag|basket)|keyboard shortcuts|copy (?:link|url|code|to clipboard)|
      watch (?:video|trailer|demo|now)|table of contents|get directions
    `,
    whole: String.raw`
      sale|events?|questions?|people|posts|contact|support|stor(?:y|ies)|files|folders|documents|links|
      collections|seasons?|feedback|flights?|hotels?|trains?|cars?|stays|return|commits|files changed|
      highlights|weather|sports?|local news|live|amenities|policies|departing|helpful|talk|decline|
      not interested|i understand|accept (?:and|&) close|continue without accepting|do not accept|
      enter site|confirm my choices|raw|allow selection|cancel|dismiss|got it|understood|not now|
      no,? thanks|no,? thank you|maybe later|later|remind me later|get started|go|account|my account|
      account menu|user menu|profile|cart|basket|bag|my orders|orders|up|down|top|plans|pricing|stores|
      shops|deals|offers|price|price range|print|copy|translate|calculate|about|no|accept all|reject all|
      decline all|only necessary|continue as guest|don.t show (?:this )?again|hide (?:password|replies)
    `,
    consent: String.raw`
      preferences|accept|allow|agree|reject|decline|deny|refuse|manage|customi[sz]e|use|only|strictly|non|
      necessary|essential|required|optional|save|confirm|my|choices
    `,
  },
  de: {
    first: String.raw`
      wie|was|warum|so funktioniert|schritt \d+|standort verwenden|meinen standort|
      preis (?:auf|ab)steigend|suchen nach|zurück (?:zu[mr]?|nach)|
      weiter (?:zu[mr]?|lesen|einkaufen|shoppen|stöbern)|gehe zu[mr]?|zu[mr]? \S+$|
      mehr (?:zu[mr]?|über|von|infos?|informationen|aus)|suche nach|suche|sortier(?:en|t|ung) nach|
      filtern nach|springe zu[mr]?
    `,
    last: String.raw`
      anzeigen|ansehen|anschauen|anzeigen lassen|einblenden|aufklappen|zuklappen|ausklappen|einklappen|
      sortieren|filtern|suchen|finden|durchsuchen|vergleichen|lesen|weiterlesen|bearbeiten|herunterladen|
      entdecken|erfahren|abspielen|verfolgen
    `,
    parts: String.raw`
      pro seite|(?:suche|sucheingabe|sucheingaben|eingabe) löschen|spracheingabe|spracheinstellungen|
      lieferinformationen|lieferoptionen|niedrigster|höchster|relevanz|größenberater|produktbilde?r?|zum|
      zur|kalenderwoche|standort ermitteln|in der nähe|in der filiale|seite drucken|
      (?:untertitel|ton) (?:einschalten|ausschalten)|lautstärke|sendung verpasst|hauptinhalt|springen|
      produkt|preis:|sortieren:|suche starten|suche|kategorien?|abteilung|marken?|beschreibung|
      produktdetails|produktbeschreibung|produktinformationen|artikeldetails|technische daten|
      eigenschaften|größentabelle|artikel|anhören|vorlesen|schrift|schriftgröße|barrierefreiheit|
      leichte sprache|gebärdensprache|kontrast|text|inhalt|inhaltsverzeichnis|hinfahrt|rückfahrt|hinflug|
      rückflug|einfache fahrt|einfacher flug|hin und zurück|abfahrt|ankunft|verbindungen|verbindung|
      fahrplan|reisende|reisedaten|reisezeitraum|anreise|abreise|personen|klasse|früher|später|termine|
      termin(?:ansicht|übersicht)|umsätze|kontostand|letzte|letzten|standort|filiale|filialen|
      öffnungszeiten|kontakt|faq|fragen|schritt|nachrichten|zuerst|neueste|älteste|beliebteste|aufsteigend|
      absteigend|dunkles|helles|wiedergabe|geschwindigkeit|qualität|ton|aus|an|untermenü|mobiles|mobile|
      abschnitt|tabelle|spalten|zeilen|erweitern|fenster|tab|datei auswählen|themen|ressorts|alle|ähnliche|
      häufige|frühere[rsn]?|spätere[rsn]?|andere|angebote|neuheiten|damen|herren|kinder|wetter|programm|
      mediathek|livestream|service|schriftart|vergrößern|größer|kleiner|tagesordnung|teaser|slideshow|
      slider|meinen|meine|mein|ihre|ihr|nächste[rsn]?|vorherige[rsn]?|vorige[rsn]?|erste|weiter|weitere|
      zurück|vor|vorwärts|mehr|weniger|schließen|öffnen|ausblenden|umschalten|wechseln|ändern|auswählen|
      wählen|aufrufen|laden|nachladen|neu laden|seite aktualisieren|verkleinern|überspringen|menü|
      hauptmenü|navigation|seitenleiste|dialog|hinweis|meldung|werbung|anzeige|details?|infos?|
      informationen|übersicht|zusammenfassung|filter|sortierung|optionen|einstellungen|erweitert|
      erweiterte|ansicht|kartenansicht|listenansicht|rasteransicht|monatsansicht|wochenansicht|
      tagesansicht|karte|liste|raster|galerie|folie|bild|bilder|bildergalerie|foto|fotos|video|untertitel|
      stumm|stummschalten|pause|pausieren|vollbild|kalender|datum|uhrzeit|uhr|zeitraum|tag|tage|woche|
      monat|jahr|heute|morgen|gestern|seite|von|ergebnisse?|treffer|bewertungen|kommentare|
      benachrichtigungen|hilfe|sprache|währung|land|ort|design|modus|dunkel|hell|dunkler|heller|
      dunkelmodus|deutsch|größe|farbe|schwarz|weiß|rot|blau|grün|menge|anzahl|erhöhen|verringern|
      erwachsene|gäste|zimmer|links|rechts|oben|unten|nach|startseite|der|die|das|den|dem|des|ein|eine|
      einen|im|am|auf|für|mit|bis|ab|alles|als|und|oder|verfügbar|nicht|bestellverlauf|bestellübersicht|
      suchverlauf|(?:filter|suche|auswahl) (?:anwenden|zurücksetzen|löschen|aufheben|entfernen)|
      alle filter (?:zurücksetzen|löschen|entfernen)|link kopieren|verfügbarkeit prüfen|route berechnen|
      nach oben
    `,
    whole: String.raw`
      live|sport|wetter|kundenservice|hilfe & kontakt|akzeptieren und (?:schließen|weiter)|
      ablehnen und schließen|alle zulassen|einwilligung verwalten|datenschutzeinstellungen|ablehnen|
      ohne zustimmung fortfahren|zug|flug|hotel|abbrechen|verstanden|alles klar|nicht jetzt|nein,? danke|
      später|später erinnern|vielleicht später|los|los geht.s|preis|nein|konto|mein konto|profil|
      mein profil|(?:warenkorb|merkzettel)(?: öffnen| schließen)?|bestellungen|meine bestellungen|drucken|
      kopieren|übersetzen|berechnen|alle akzeptieren|alles akzeptieren|alle ablehnen|alles ablehnen|
      nur notwendige|als gast fortfahren|nicht mehr anzeigen|fortfahren
    `,
    consent: String.raw`
      akzeptieren|annehmen|zulassen|erlauben|zustimmen|ablehnen|verwalten|anpassen|nur|notwendige|
      erforderliche|essenzielle|technisch|speichern|bestätigen|verwenden
    `,
  },
  es: {
    first: String.raw`
      siguientes?|anterior|más|cómo|qué|por qué|paso \d+|usar mi ubicación|ordenar:|escuchar|calcular|ver|
      mostrar|ordenar (?:por|resultados)|filtrar|buscar|encontrar|expandir|contraer|desplegar|plegar|
      comparar|explorar|descubrir|leer|ir a|ir al|volver (?:al|a la|a los|a las)|editar|descargar|
      más (?:información|detalles|sobre|de)|saber más|reproducir|
      consultar (?:disponibilidad|horarios|precios)|rastrear
    `,
    parts: String.raw`
      detalles del vuelo|buscador|borrar (?:la )?búsqueda|menor|mayor|precio:|información de envío|
      opciones de envío|relevancia|volumen|en directo|paso|menú|iniciar búsqueda|categorías?|
      departamentos?|marcas?|descripción|características|especificaciones|guía de tallas|solo ida|ida|
      vuelta|ida y vuelta|salida|llegada|pasajeros?|viajeros|clase|recientes|relevantes|vendidos|
      artículos?|noticias|secciones|sección|accesibilidad|contraste|texto|letra|fuente|contenido|índice|
      últimos|días|movimientos|saldo|extracto|tiendas|horarios?|contacto|preguntas|frecuentes|mensajes|
      velocidad|calidad|columnas|filas|elegir archivo|seleccionar archivo|novedades|mujer|hombre|niños|
      tutorial|recordar más tarde|aún|no|mi|tu|mis|tus|se|lo|primero|móvil|secundario|submenú|pestaña|
      producto|productos|oscura|clara|siguientes?|anterior|anteriores|primer|primera|última|último|atrás|
      volver|adelante|avanzar|continuar|seguir (?:leyendo|comprando)|más|menos|cerrar|abrir|ocultar|
      alternar|cambiar|seleccionar|elegir|escoger|cargar|recargar|actualizar página|omitir|saltar|
      principal|navegación|barra|lateral|diálogo|ventana|panel|aviso|anuncio|detalles?|información|resumen|
      filtros?|opciones|ajustes|configuración|avanzada|búsqueda|vista|previa|mapa|lista|cuadrícula|tabla|
      galería|diapositiva|imagen|imágenes|fotos?|vídeo|video|sonido|subtítulos|silenciar|pausar|pausa|
      pantalla completa|calendario|fechas?|hora|día|semana|mes|año|hoy|mañana|ayer|página|resultados?|
      reseñas|opiniones|comentarios|respuestas|notificaciones|ayuda|idioma|moneda|país|región|ubicación|
      tema|modo|oscuro|claro|español|talla|tamaño|color|negro|blanco|rojo|azul|verde|cantidad|aumentar|
      disminuir|reducir|adultos?|niños?|huéspedes|habitaciones|izquierda|derecha|arriba|abajo|inicio|el|la|
      los|las|un|una|al|a|de|del|en|por|para|con|todo|todos|todas|ampliar|ordenar|disponible|
      historial de (?:pedidos|búsqueda|compras)|detalles del pedido|
      (?:aplicar|borrar|limpiar|restablecer|quitar|eliminar) (?:los |todos los )?filtros|limpiar búsqueda|
      copiar enlace|cómo llegar
    `,
    whole: String.raw`
      deportes|el tiempo|atención al cliente|aceptar y cerrar|permitir todas|continuar sin aceptar|
      gestionar opciones|rechazar|vuelos|hoteles|trenes|personalizar|cancelar|entendido|ahora no|
      no,? gracias|más tarde|recordármelo más tarde|quizás más tarde|empezar|comenzar|cuenta|mi cuenta|
      (?:abrir |cerrar )?(?:carrito|cesta)|perfil|mi perfil|pedidos|mis pedidos|imprimir|copiar|traducir|
      calcular|precio|aceptar todo|aceptar todas|rechazar todo|rechazar todas|solo necesarias|
      continuar como invitado|no volver a mostrar
    `,
    consent: String.raw`
      preferencias|aceptar|permitir|rechazar|denegar|gestionar|administrar|configurar|personalizar|solo|
      sólo|necesarias|esenciales|guardar|confirmar|usar
    `,
  },
  fr: {
    first: String.raw`
      comment (?:ça|faire|fonctionne|utiliser|nous)|suivante?s?|précédente?s?|prochaine?s?|
      plus d.(?!\p{L}*(?:abonn|achet))|autres|pourquoi|qu.est-ce|étape \d+|utiliser ma position|écouter|
      calculer|voir|afficher|trier|filtrer|chercher|rechercher|trouver|développer|déplier|replier|dérouler|
      comparer|explorer|découvrir|parcourir|lire|aller (?:à|aux?)|retour (?:à|aux?)|revenir (?:à|aux?)|
      passer au contenu|en savoir plus|plus (?:d.infos?|d.informations|de|sur)|consulter|prévisualiser|
      agrandir|zoomer|dézoomer|éditer|télécharger|suivre (?:ma|mon|la|le) (?:colis|commande|livraison)|
      vérifier (?:la disponibilité|les disponibilités)
    `,
    parts: String.raw`
      charger plus|de plus|détails du vol|effacer la recherche|recherche vocale|vocale|
      informations de livraison|options de livraison|volume|en direct|autour de moi|prix (?:dé)?croissant|
      voir|afficher|consulter|lancer la recherche|catégories?|rayons?|marques?|description|
      caractéristiques|fiche technique|guide des tailles|aller simple|aller-retour|aller|départs?|arrivée|
      passagers?|classe|articles?|actualités|rubriques?|accessibilité|contraste|texte|police|sommaire|
      contenu|derniers|jours|opérations|solde|relevé|magasins|horaires?|contact|questions|fréquentes|faq|
      étape|étapes|messages|vitesse|qualité|colonnes|lignes|choisir un fichier|nouveautés|femme|homme|
      enfant|modifier (?:la|les|ma|mes) (?:dates?|recherche|critères)|développer|replier|déplier|
      sans accepter|votre|vos|produits?|prochaine?s?|sous-menu|onglet|alerte|message|pertinence|croissant|
      décroissant|récents|agrandir|voyage|résultat|sombre|suivante?s?|précédente?s?|premi(?:er|ère)|
      derni(?:er|ère)|retour|avancer|reculer|continuer|poursuivre|moins|fermer|ouvrir|masquer|cacher|
      basculer|changer|choisir|sélectionner|charger|recharger|actualiser|rafraîchir|passer|ignorer|menu|
      principal|navigation|barre|latérale|dialogue|boîte|fenêtre|panneau|bannière|publicité|détails?|
      infos?|informations?|résumé|aperçu|filtres?|options?|paramètres|réglages|avancée?|recherche|vue|
      carte|liste|grille|tableau|galerie|diapositive|images?|photos?|vidéo|son|sous-titres|muet|
      couper le son|pause|plein écran|calendrier|dates?|heure|jour|semaine|mois|année|aujourd.hui|demain|
      hier|page|résultats?|avis|commentaires|réponses|notifications|aide|langue|devise|pays|région|thème|
      mode|clair|français|taille|couleur|noir|blanc|rouge|bleu|vert|quantité|augmenter|diminuer|adultes?|
      enfants?|voyageurs?|chambres?|gauche|droite|haut|bas|accueil|le|la|les|l|un|une|des|du|de|d|à|au|aux|
      en|par|pour|vers|sur|sans|tout|tous|toutes|toute|suite|réduire|disponible|et|ma|mon|mes|
      historique (?:des commandes|de recherche|des achats)|détails de la commande|lecture|lire|mes achats|
      (?:appliquer|effacer|réinitialiser|supprimer) (?:les |tous les )?filtres|copier le lien|itinéraire|
      haut de page
    `,
    whole: String.raw`
      plus|météo|sports?|service client|accepter (?:&|et) fermer|tout autoriser|gérer mes préférences|
      personnaliser|refuser|vols|hôtels|trains|annuler|compris|j.ai compris|pas maintenant|non,? merci|
      plus tard|me le rappeler plus tard|peut-être plus tard|commencer|c.est parti|compte|mon compte|
      (?:ouvrir le |fermer le |mon )?panier|profil|mon profil|commandes|mes commandes|imprimer|copier|
      traduire|calculer|modifier|prix|non|tout accepter|tout refuser|tout rejeter|
      continuer en tant qu.invité|ne plus afficher
    `,
    consent: String.raw`
      gestion|choix|accepter|autoriser|refuser|rejeter|gérer|personnaliser|paramétrer|uniquement|seulement|
      nécessaires|essentiels|enregistrer|confirmer|utiliser|mes choix
    `,
  },
  it: {
    first: String.raw`
      come (?:funziona|fare|arrivare)|successiv[aoie]|precedent[ei]|prossim[aoie]|altr[oiae]|più|cosa|
      perché|passo \d+|passaggio \d+|usa la mia posizione|ascolta|calcola|vedi|
      vai (?:a|ai|al|alla|alle|allo)|visualizza|mostra|ordina(?:re)? per|filtra|cerca|trova|espandi|
      comprimi|confronta|esplora|scopri|leggi|torna (?:ai|al|alla|alle|allo|indietro)|sfoglia|scarica|
      guarda|ingrandisci|riproduci|maggiori (?:informazioni|dettagli)|più (?:informazioni|dettagli|su)|
      per saperne di più|verifica (?:la )?disponibilità|traccia
    `,
    parts: String.raw`
      cambia valuta|seleziona valuta|cancella (?:la )?ricerca|ricerca vocale|vocale|
      informazioni sulla spedizione|opzioni di spedizione|prezzo (?:de)?crescente|volume|in diretta|
      vicino a me|dettagli volo|sul|sulla|dal|dalla|avvia ricerca|categori[ae]|reparti|march[ei]|
      descrizione|caratteristiche|specifiche|guida alle taglie|solo andata|andata|ritorno|andata e ritorno|
      partenza|arrivo|passeggeri|classe|articol[oi]|notizie|sezion[ei]|accessibilità|contrasto|testo|
      carattere|contenut[oi]|indice|ultimi|giorni|movimenti|saldo|negozi|orari|contatti|domande|frequenti|
      passo|passaggio|messaggi|velocità|qualità|colonne|righe|scegli file|novità|donna|uomo|bambino|
      disattiva audio|avviso|torna su|soluzioni|comprimi|rilevanza|crescente|decrescente|recenti|prodotti|
      prodotto|sottomenu|scheda|tuo|tua|mio|mia|successiv[aoie]|precedent[ei]|prim[ao]|ultim[ao]|avanti|
      indietro|continua|prosegui|altr[oiae]|più|meno|chiudi|apri|nascondi|cambia|scegli|seleziona|
      carica altr[oiae]|carica di più|ricarica|aggiorna pagina|salta|menu|menù|principale|navigazione|
      barra|laterale|finestra|finestra di dialogo|pannello|banner|annuncio|dettagli|dettaglio|informazioni|
      info|riepilogo|anteprima|filtri|filtro|opzioni|impostazioni|avanzata|ricerca|vista|mappa|elenco|
      lista|griglia|tabella|galleria|diapositiva|immagin[ei]|foto|video|audio|sottotitoli|pausa|
      schermo intero|calendario|dat[ae]|ora|orario|giorno|settimana|mese|anno|oggi|domani|ieri|pagina|
      risultat[io]|recensioni|commenti|risposte|notifiche|aiuto|lingua|paese|tema|modalità|scur[ao]|
      chiar[ao]|italiano|taglia|colore|nero|bianco|rosso|blu|verde|quantità|aumenta|diminuisci|adult[io]|
      bambini|ospiti|camere|sinistra|destra|su|giù|alto|basso|inizio|home|il|lo|la|i|gli|le|un|una|di|del|
      della|dei|delle|a|al|per|con|da|tutti|tutte|tutto|riduci|disponibile|e|shopping|a leggere|
      lo shopping|cronologia (?:ordini|degli ordini|ricerche)|storico ordini|
      dettagli (?:ordine|dell.ordine)|(?:applica|cancella|azzera|rimuovi|reimposta) (?:i |tutti i )?filtri|
      copia link|copia il link|indicazioni stradali
    `,
    whole: String.raw`
      meteo|sport|assistenza clienti|accetta e chiudi|consenti tutti|gestisci preferenze|personalizza|
      continua senza accettare|rifiuta|voli|hotel|treni|annulla|ho capito|capito|non ora|no,? grazie|
      più tardi|ricordamelo più tardi|forse più tardi|inizia|iniziamo|account|il mio account|
      (?:apri |chiudi )?carrello|profilo|il mio profilo|ordini|i miei ordini|stampa|copia|traduci|calcola|
      modifica|prezzo|accetta tutt[oi]|rifiuta tutt[oi]|solo necessari|continua come ospite|
      non mostrare più
    `,
    consent: String.raw`
      accetta|accetto|consenti|rifiuta|gestisci|personalizza|solo|necessari|essenziali|tecnici|salva|
      conferma|usa|preferenze
    `,
  },
  'pt-BR': {
    first: String.raw`
      próxim[ao]s?|anterior|anteriores|mais|como|o que|por que|passo \d+|etapa \d+|usar minha localização|
      ouvir|calcular|consultar (?:cep|frete|horários)|ver|veja|exibir|mostrar|ordenar por|classificar por|
      filtrar|buscar|pesquisar|procurar|encontrar|expandir|recolher|comparar|explorar|ler|leia|ir para|
      voltar (?:para|ao|à|aos)|saiba mais|saber mais|editar|baixar|descobrir|descubra|conferir|confira|
      visualizar|reproduzir|assistir|mais (?:informações|detalhes|sobre|de)|verificar disponibilidade|
      rastrear|consultar (?:disponibilidade|preços)
    `,
    parts: String.raw`
      trocar (?:de )?(?:idioma|tema|moeda|visualização)|detalhes do voo|por voz|voz|menor preço|
      maior preço|informações de entrega|opções de entrega|perto de mim|ao vivo|volume|categorias?|
      departamentos?|marcas?|descrição|características|especificações|guia de tamanhos|só ida|somente ida|
      ida|volta|ida e volta|partida|chegada|passageiros?|classe|artigos?|notícias|seções|seção|
      acessibilidade|contraste|texto|fonte|conteúdo|índice|últimos|dias|extrato|saldo|lojas|horários?|
      contato|perguntas|frequentes|passo|etapa|mensagens|velocidade|qualidade|colunas|linhas|
      escolher arquivo|selecionar arquivo|novidades|feminino|masculino|infantil|ativar mudo|mudo|
      relevância|crescente|decrescente|recentes|produtos?|submenu|aba|seu|sua|minha|meu|por enquanto|
      próxim[ao]s?|seguinte|anterior|anteriores|primeir[ao]|últim[ao]|voltar|avançar|continuar|prosseguir|
      mais|menos|fechar|abrir|ocultar|esconder|alternar|mudar|alterar|selecionar|escolher|carregar|
      recarregar|atualizar página|pular|menu|principal|navegação|barra|lateral|caixa de diálogo|janela|
      painel|aviso|anúncio|detalhes?|informações|resumo|prévia|filtros?|opções|configurações|avançada|
      busca|pesquisa|visualização|mapa|lista|grade|tabela|galeria|slide|imagem|imagens|fotos?|vídeo|som|
      legendas|silenciar|pausar|pausa|tela cheia|calendário|datas?|hora|horário|dia|semana|mês|ano|hoje|
      amanhã|ontem|página|resultados?|avaliações|comentários|respostas|notificações|ajuda|idioma|moeda|
      país|região|tema|modo|escuro|claro|português|tamanho|cor|preto|branco|vermelho|azul|verde|quantidade|
      aumentar|diminuir|adultos?|crianças|hóspedes|quartos?|esquerda|direita|cima|baixo|início|topo|o|a|os|
      as|um|uma|ao|de|do|da|dos|das|em|no|na|por|para|com|todo|todos|todas|tudo|ampliar|ordenar|disponível|
      comprando|lendo|histórico de (?:pedidos|compras|pesquisa)|detalhes do pedido|
      (?:aplicar|limpar|redefinir|remover|apagar) (?:os |todos os )?filtros|limpar (?:busca|pesquisa)|
      copiar link|como chegar
    `,
    whole: String.raw`
      tempo|esportes|atendimento ao cliente|aceitar e fechar|permitir todos|gerenciar preferências|
      personalizar|rejeitar|recusar|voos|hotéis|cancelar|entendi|agora não|não,? obrigad[ao]|mais tarde|
      lembrar mais tarde|lembre-me mais tarde|talvez mais tarde|começar|conta|minha conta|
      (?:abrir |fechar )?(?:carrinho|sacola)|perfil|meu perfil|pedidos|meus pedidos|imprimir|copiar|
      traduzir|calcular|preço|não|aceitar todos|aceitar tudo|rejeitar todos|rejeitar tudo|recusar todos|
      continuar como convidado|não mostrar novamente
    `,
    consent: String.raw`
      aceitar|aceito|permitir|rejeitar|recusar|gerenciar|personalizar|apenas|somente|necessários|
      essenciais|salvar|confirmar|usar|preferências
    `,
  },
  ja: {
    last: String.raw`
      順|について|とは|ガイド|案内|へスキップ|から探す|ページ目へ|一覧|を?さがす|へ戻る|見る|をみる|表示|表示する|検索|検索する|探す|さがす|絞り込む|絞り込み|並べ替え|並べ替える|
      並び替え|並び替える|ソート|読む|比較|比較する|編集|編集する|ダウンロード|ダウンロードする|に戻る|プレビュー|再生|再生する|調べる|拡大|拡大する|縮小|縮小する
    `,
    parts: String.raw`
      コメントを(?:非表示|閉じる|開く)|非表示|ご利用ガイド|開閉|検索(?:ワード|条件|履歴)?を?(?:クリア|消去|閉じる|開く)|検索|本文へ移動|配送(?:オプション|について|方法)|
      来週|フライト詳細|近く|音量|ライブ|こちら|ください|価格|その他の?|他の|よくある|(?:すべて|全て|全部)の|新着|おすすめ|人気|安い|高い|低い|カテゴリー?|ブランド|商品|説明|
      仕様|特徴|サイズガイド|カラー|片道|往復|出発|到着|便|ホテル|宿泊|乗客|座席クラス|記事|ニュース|アクセシビリティ|文字|大きく|小さく|標準|大|中|小|コントラスト|本文|目次|過去|
      間|明細|残高|現在地|を使用|店舗|営業時間|お問い合わせ|質問|ガイド|ステップ|手順|お知らせ|メッセージ|速度|画質|列|行|ファイルを選択|セール|特集|メンズ|レディース|キッズ|日程|
      人数|空室|空席|空き状況|(?:空室|空席|空き状況|在庫|料金)を?確認(?:する)?|日程を?変更(?:する)?|条件を?追加(?:する)?|乗換|時刻表|ルート|地域|エリア|駅|都道府県|
      絵文字|タブ|ウインドウ|です|から|まで|や|も|お|ご|今|注目|次へ|次の|次|前へ|前の|前|戻る|もどる|進む|すすむ|続ける|続き|もっと|さらに|閉じる|とじる|開く|ひらく|折りたたむ|
      折り畳む|たたむ|展開|展開する|隠す|切り替え|切り替える|切替|(?:言語|通貨|テーマ|表示|地域|日付)を?変更(?:する)?|選択|選択する|選ぶ|読み込む|再読み込み|スキップ|メニュー|
      ナビゲーション|サイドバー|ダイアログ|ウィンドウ|ポップアップ|パネル|バナー|広告|詳細|詳しく|情報|概要|フィルター?|条件|絞り込み|並べ替え|並び順|オプション|設定|地図|マップ|リスト|
      一覧|グリッド|画像|写真|スライド|動画|ビデオ|音声|字幕|ミュート|一時停止|全画面|フルスクリーン|カレンダー|日付|日時|時間|\d+(?:年|月|日|時|分|件|人|名|枚|泊)|
      [月火水木金土日]曜日?|\([月火水木金土日]\)|今日|本日|明日|昨日|今週|今月|翌月|前月|来月|先月|月|週|日|ページ|結果|レビュー|口コミ|通知|ヘルプ|言語|日本語|通貨|国|
      テーマ|モード|ダーク|ライト|サイズ|色|黒|白|赤|青|緑|数量|増やす|減らす|大人|子供|部屋|左|右|上|下|トップ|先頭|最後|最初|最新|ホーム|すべて|全て|全部|全|の|を|に|へ|
      で|と|が|は|順|(?:商品|注文|予約)の?詳細|注文履歴|購入履歴|検索履歴|(?:条件|フィルター?|検索条件|絞り込み)を?(?:適用|クリア|リセット|解除|変更)(?:する)?|
      リンクをコピー(?:する)?|空席(?:を)?検索
    `,
    whole: String.raw`
      天気|スポーツ|設定を管理|同意して閉じる|カートへ|拒否する|拒否|キャンセル|キャンセルする|やめる|わかりました|分かりました|了解|今はしない|後で|あとで|いいえ、結構です|はじめる|始める|
      アカウント|マイページ|カート|プロフィール|印刷|印刷する|コピー|コピーする|翻訳|翻訳する|計算する|価格|いいえ|すべて許可|すべて同意|すべて受け入れる|すべて拒否|今後表示しない|
      ゲストとして続行|続行
    `,
    consent: String.raw`
      同意|許可|する|受け入れる|承諾|拒否|管理|のみ|必要|必須|最低限|保存|確認|使用|な|し|します
    `,
  },
  ko: {
    last: String.raw`
      순|가이드|안내|방법|[가-힣]*페이지로 이동|홈으로 이동|크게|작게|로 돌아가기|목록|(?<![해써어여아라려쳐러])보기|보이기|검색|검색하기|찾기|찾아보기|필터|필터링|정렬|
      정렬하기|비교|비교하기|읽기|펼치기|접기|펼쳐보기|다운로드|다운로드하기|편집|편집하기|돌아가기|알아보기|둘러보기|살펴보기|미리보기|재생|재생하기|확대|축소|조회|조회하기|바로가기
    `,
    parts: String.raw`
      댓글 ?(?:숨기기|닫기|열기)|추천순|검색어? ?(?:닫기|지우기)|검색|본문으로 이동|배송 (?:옵션|안내)|주변|음량|라이브|설정 관리|다른|자주 묻는|더 많은|검색창|
      카테고리|브랜드|상품|제품|설명|사양|특징|사이즈 ?가이드|편도|왕복|출발|도착|항공편|호텔|승객|인원|기사|뉴스|접근성|글자|글꼴|대비|본문|목차|최근|간|거래내역|잔액|현재|내|
      위치|위치 ?사용|매장|영업시간|문의|질문|이용|방법|단계|메시지|속도|화질|열|행|파일 ?선택|할인|신상품|여성|남성|아동|비밀번호 ?표시|가기|낮은|높은|순서|신규|인기순|
      (?:예약 가능 여부|잔여석|재고|예약 가능|요금) ?(?:여부 )?확인(?:하기)?|탭|기타|및|좌석 등급|노선|배너|레이어|다음|이전|뒤로|앞으로|처음|마지막|계속|계속하기|더|
      자세히|간단히|닫기|열기|숨기기|표시|전환|(?:언어|통화|테마|지역|날짜) ?변경(?:하기)?|선택|선택하기|불러오기|새로고침|건너뛰기|메뉴|내비게이션|네비게이션|사이드바|
      대화상자|창|팝업|패널|광고|상세|정보|세부정보|요약|개요|필터|정렬|옵션|설정|고급|지도|목록|리스트|그리드|표|이미지|사진|슬라이드|동영상|비디오|영상|소리|자막|음소거|
      일시정지|일시 정지|전체 ?화면|달력|캘린더|날짜|시간|오늘|내일|어제|오전|오후|\d+ ?(?:년|월|일|시|분|명|개|주|박)|[월화수목금토일]요일|\([월화수목금토일]\)|월|
      달|주|일|페이지|결과|리뷰|후기|답글|알림|도움말|언어|한국어|국가|지역|테마|모드|다크|라이트|사이즈|크기|색상|색|검정|흰색|빨강|파랑|초록|수량|늘리기|줄이기|증가|감소|
      성인|어린이|객실|왼쪽|오른쪽|위로|아래로|위|아래|맨|홈|전체|모두|모든|으로|로|을|를|의|에|순|최신|인기|쇼핑|주문 ?내역|구매 ?내역|검색 ?기록|
      필터 ?(?:적용|적용하기|초기화|해제|지우기)|링크 ?복사|길찾기
    `,
    whole: String.raw`
      날씨|스포츠|고객센터|동의하고 닫기|거부|장바구니로 이동|취소|취소하기|알겠습니다|알겠어요|나중에|나중에 하기|다음에|다음에 하기|괜찮습니다|아니요,? 괜찮습니다|시작하기|계정|
      내 계정|마이페이지|장바구니|프로필|내 프로필|인쇄|인쇄하기|복사|복사하기|번역|번역하기|계산하기|가격|아니요|아니오|모두 수락|모두 허용|모두 동의|모두 거부|다시 보지 않기|
      오늘 하루 보지 않기
    `,
    consent: String.raw`
      수락|허용|동의|거부|관리|만|필수|필요한|저장|확인|사용|하기|맞춤|쿠키
    `,
  },
  'zh-CN': {
    first: String.raw`
      如何|什么是|为什么|联系我们|查看|显示|展示|搜索|查找|搜一下|筛选|排序|浏览|展开|对比|比较|了解|预览|返回|回到|阅读|编辑|下载|查询|跳到|跳转到?|前往|按.{1,6}排序|播放|
      放大|缩小|探索|发现
    `,
    last: String.raw`
      指南|说明|排序|帮助|介绍|攻略|分类|列表|查看|搜索|筛选|对比|比较|预览|浏览|查询|阅读|阅读全文|下载
    `,
    parts: String.raw`
      最新发布|为你推荐|推荐排序|展开|价格(?:从低到高|从高到低|升序|降序)|跳至|内容|升序|降序|相关度|码|配送方式|入住日期|离店日期|位|附近|音量|直播|点击|清空搜索|更多|下一|主要|
      至|加载|其他|全部|所有|相关|分类|品牌|商品|产品|描述|说明|规格|参数|特点|尺码指南|单程|往返|出发|到达|航班|酒店|车票|机票|火车票|乘客|旅客|舱位|文章|新闻|资讯|频道|栏目|
      无障碍|字体|文字|大|中|小|对比度|正文|目录|最近|天|账单|余额|明细|当前|我的|位置|使用当前位置|使用我的位置|门店|营业时间|联系|常见|问题|中心|如何|步骤|操作|提示|消息|速度|
      倍速|清晰度|列|行|选择文件|优惠|新品|女装|男装|童装|修改(?:日期|搜索|搜索条件|行程)|从|低|高|销量|人气|好评|距离|换一批|换一换|规则|路线|时刻表|标签|标签页|浅|深|在|
      新|中打开|个|本|该|热门|查看|显示|下一步|上一步|下一页|上一页|下一个|上一个|下一张|上一张|下一篇|上一篇|首页|末页|尾页|下个?月|上个?月|下一?周|上一?周|继续|后退|前进|
      返回|更少|关闭|打开|隐藏|收起|折叠|切换|(?:更改|更换)(?:语言|货币|城市|日期|主题|地区)|选择|刷新|重新加载|跳过|菜单|导航|导航栏|侧边栏|侧栏|对话框|弹窗|窗口|面板|
      横幅|广告|详情|详细|信息|概览|摘要|筛选|筛选器|条件|排序|选项|设置|高级|搜索|视图|地图|列表|网格|表格|图片|照片|图库|幻灯片|视频|声音|字幕|静音|暂停|全屏|日历|日期|时间|
      今天|明天|昨天|今日|上午|下午|第?\d+(?:年|月|日|号|点|分|页|条|人|间|张|晚)|(?:周|星期)[一二三四五六日天]|月|周|日|结果|评价|(?:更多|全部|所有|热门)评论|
      回复列表|通知|帮助|语言|中文|简体|货币|国家|地区|城市|主题|模式|深色|浅色|暗色|尺寸|尺码|颜色|黑色|白色|红色|蓝色|绿色|数量|增加|减少|成人|儿童|房间|左|右|上|下|向|
      滚动|顶部|底部|主页|的|到|(?:商品|产品|订单|活动)详情|最新|默认|综合|购物|浏览|历史订单|订单历史|搜索历史|我的订单|全选|取消全选|
      (?:应用|清除|重置|清空|更新)(?:所有|全部)?(?:筛选|筛选条件|条件|搜索)|复制链接|获取路线
    `,
    whole: String.raw`
      天气|体育|帮助与客服|客服|去购物车|同意并关闭|全部允许|管理偏好|拒绝|评论区|取消|知道了|我知道了|明白了|以后再说|稍后|稍后再说|暂不|不,?谢谢|不用了|价格|否|账户|我的账户|账号|
      个人中心|购物车|我的|个人资料|打印|复制|翻译|计算|全部接受|接受全部|接受所有|全部拒绝|拒绝全部|不再显示|不再提示
    `,
    consent: String.raw`
      接受|允许|同意|拒绝|管理|自定义|仅|只|必要|必需|保存|确认|使用|和
    `,
  },
}

/** Months and days of the week, as buttons of a calendar have them. */
const DATES = Object.keys(WORDS).flatMap((language) =>
  (['long', 'short'] as const).flatMap((style) => {
    // The day moves on by six from month to month and wraps at 28, so twelve dates cover both
    // sets: 1 January is a Monday, 7 February a Wednesday, and Sunday comes only with 27 October.
    // It stays between 1 and 27, so no date spills into the next month. The time zone has to match
    // Date.UTC below: west of Greenwich, midnight on 1 January would otherwise be named December
    // and Sunday. Weekdays that come twice merely repeat an alternative. The final dot of a short
    // name is cut, since in a pattern it would stand for any character.
    const [month, weekday] = [{ month: style }, { weekday: style }].map(
      (part) => new Intl.DateTimeFormat(language, { ...part, timeZone: 'UTC' }),
    )
    // All months, and all days of the week.
    return Array.from({ length: 12 }, (_, index) => Date.UTC(2024, index, 1 + ((index * 6) % 28)))
      .flatMap((day) => [month?.format(day) ?? '', weekday?.format(day) ?? ''])
      .map((name) => name.replace(/\.$/, ''))
  }),
)

/** Their letters stand without blanks between words. */
const IN_ONE_PIECE = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/u

/** One of these words. Longer ones come first, since others may begin with the same letters. */
function anyOf(kind: keyof Words, others: readonly string[] = []): string {
  // Nothing here knows the language of the page, so the words of all languages go into one
  // pattern, and a language without this kind adds none. In "track (?:order|package)|next(?! day)"
  // the bar before "package" meets a closing bracket first and stays, while the one before "next"
  // meets an opening bracket and splits. Trimming removes the line breaks and indentation of the
  // lists. What is sorted is the length of the fragment, not of the text it matches. With 下 tried
  // before 下一步, 一步 would be left over and the button would no longer count as harmless.
  const words = Object.values(WORDS)
    // Not at those within brackets.
    .flatMap((all) => all[kind]?.split(/\|(?![^(]*\))/) ?? [])
    .map((word) => word.trim())
    .concat(others)
    .toSorted((one, other) => other.length - one.length)
  // One letter of these scripts anywhere in a fragment puts it here, Korean included, and these
  // match inside longer runs of letters: 次へ進む loses 次へ and then 進む, and nothing is left. This list
  // must not become empty for a kind that is used. The pattern would then end in a bar with
  // nothing after it, which matches everywhere, and SHOWS would accept every name by its
  // beginning. For "first" that rests on zh-CN alone, as Japanese and Korean have only "last".
  const joined = words.filter((word) => IN_ONE_PIECE.test(word))
  // These must stand free of letters on both sides, because the lists hold very short words.
  // Without that, "Send" would fall apart into "se" and "nd", both among the parts, nothing would
  // be left of it, and the button would pass as harmless. Letters of every script count as
  // neighbours, but digits don't: in "Page2" the word is still found, and the 2 is dropped later
  // as a sign.
  const apart = words.filter((word) => !IN_ONE_PIECE.test(word))
  // `\b` knows English letters alone.
  return `(?:(?<!\\p{L})(?:${apart.join('|')})(?!\\p{L})|${joined.join('|')})`
}

/**
 * The caret belongs to the first group alone and the dollar to the last, so a name matches if it
 * begins with a word from "first" or ends with one from "last"; what stands in between is not
 * looked at. That is why isHarmless then searches the name for a joining word together with one
 * that commits or pays: "Preview and publish" matches here by "Preview", but "and" with "publish"
 * makes it count as not harmless. A match settles the answer either way, and the parts are no
 * longer tried. "Ready" doesn't match by "read", since a letter follows.
 */
export const SHOWS = new RegExp(`^${anyOf('first')}|${anyOf('last')}$`, 'iu')
/**
 * Both anchors hold the entire name, so a word that is harmless alone says nothing about longer
 * names: "Cancel" matches, "Cancel order" doesn't, and as "cancel" is not among the parts either,
 * a button with that name counts as one that commits. Even a blank or an arrow beside the word
 * prevents the match. isHarmless asks this first, which lets "Accept all" through although
 * "accept" is among the words that commit. For the same reason, a word belongs in "whole" and not
 * in "parts" if adding an object to it could make it commit somebody.
 */
export const HARMLESS_ALONE = new RegExp(`^${anyOf('whole')}$`, 'iu')
/**
 * The g flag is needed because replaceAll throws without it, but it also makes test() remember its
 * position between calls, so this pattern is for replacing only. Each hit becomes a blank, which
 * keeps the words around it from growing together. "Close menu (3)" loses "Close" and "menu",
 * SIGNS then takes the blanks, the brackets and the digit, and the empty rest means harmless. "12
 * March 2024" goes the same way through DATES. A single unknown word that stays behind is enough
 * to make the name count as not harmless.
 */
export const HARMLESS_PARTS = new RegExp(anyOf('parts', DATES), 'giu')
/**
 * This runs only on what HARMLESS_PARTS leaves, and only if that still mentions cookies, so the
 * word "cookie" must stay out of "parts". "Accept all cookies" first loses "all", then "Accept"
 * and "cookies", and nothing remains, whereas "Accept" without cookies is never tried against this
 * list. The three names for cookies are added because they would otherwise be left over
 * themselves; they mirror COOKIES in commits.ts, and a spelling added there is needed here as
 * well. In "Accept cookies and subscribe" the last word survives both passes, so the name is not
 * harmless. Like the pattern above, it is for replaceAll alone.
 */
export const COOKIE_CHOICES = new RegExp(anyOf('consent', ['cookies?', 'クッキー', '쿠키']), 'giu')
