/*
 * Keeps shared pages on disk, with their addresses, visits, comments and pictures. Publishing
 * writes the files into a folder named by their hash and then makes the record point to it, so one
 * record can have several versions. Taking a page down removes all of this but its address, which
 * stays reserved for the same owner and artifact. Readers of comments are checked against the
 * present record and account, not those from when they began.
 */
import { createHash, randomUUID } from 'node:crypto'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { asList, type JsonRecord } from '../../../shared/json'
import { packImages, unpackImages } from '../../../local-server/comments/images'
import { openDiscussions, takesPart } from '../../../local-server/comments/threads'
import type { Thread, Threads } from '../../../local-server/comments/threads'
import { freeName, inside, orIfMissing, writeWhole } from '../../../node/files'
import { type Item, openCollection } from '../../../node/collection'
import { slugOf } from '../../../local-server/store/projects'
import type { Account, Accounts } from '../accounts'
import { isKnownReader, isStillLetIn } from './publication'
import type { Publication } from './publication'
import type { Visit } from './visits'

export interface PageFile {
  readonly path: string
  readonly content: Buffer
}

export interface Publications {
  readonly all: () => readonly Publication[]
  readonly find: (owner: string, artifact: string) => Publication | undefined
  readonly bySlug: (slug: string) => Publication | undefined
  readonly save: (publication: Publication) => Promise<Publication>
  /** Shows these files at its address from now on. */
  readonly publish: (
    owner: Account,
    page: Pick<Publication, 'artifact' | 'title' | 'entry' | 'look' | 'access'>,
    files: readonly PageFile[],
  ) => Promise<Publication>
  /** All that was said about it, to go back to its owner. */
  readonly said: (publication: Publication) => Promise<object>
  /**
   * Forgets the comments as well, so whoever wants to give them back has to call `said` first.
   */
  readonly takeDown: (publication: Publication) => Promise<void>
  readonly file: (publication: Publication, path: string) => Promise<string | null>
  /** @param reader who may not see all of them */
  readonly comments: (publication: Publication, reader?: Account) => Threads
  /** What was said before others could open it. */
  readonly takeOver: (publication: Publication, said: JsonRecord) => Promise<void>
  /** Pictures in comments, by their names. */
  readonly saveImage: (publication: Publication, name: string, bytes: Buffer) => Promise<void>
  readonly image: (publication: Publication, name: string) => Promise<Buffer | null>
  readonly visits: (publication: Publication) => readonly Visit[]
  readonly visit: (id: string) => Visit | undefined
  readonly saveVisit: (visit: Visit) => Promise<unknown>
  readonly forgetVisits: (publication: Publication) => Promise<unknown>
}

/** The last part of an address stays with what was shared there: its readers still have the link. */
interface Address extends Item {
  readonly slug: string
  readonly owner: string
  readonly artifact: string
}

export async function openPublications(
  folder: string | null,
  accounts: Pick<Accounts, 'get'>,
): Promise<Publications> {
  // Without a folder the data go to a new temporary one, so two such stores share nothing.
  const root = join(folder ?? (await mkdtemp(join(tmpdir(), 'brisel-pages-'))), 'pages')
  const publications = openCollection<Publication>(root, 'publications')
  const addresses = openCollection<Address>(root, 'addresses')
  const visits = openCollection<Visit>(root, 'visits')
  const discussions = openDiscussions(openCollection(root, 'threads'), openCollection(root, 'read'))
  // Named by the publication's id, not by its slug. Versions and pictures lie side by side in it,
  // so removing this one folder takes both.
  const homeOf = ({ id }: Publication) => join(root, 'files', id)
  const imagesOf = (publication: Publication) => join(homeOf(publication), 'images')
  const find = (owner: string, artifact: string) =>
    publications.all().find((one) => one.owner === owner && one.artifact === artifact)
  const ofPublication =
    ({ id }: Publication) =>
    (visit: Visit) =>
      visit.publication === id

  return {
    all: () => publications.all(),
    find,
    bySlug: (slug) => publications.all().find((one) => one.slug === slug),
    save: (publication) => publications.put(publication),
    async publish(owner, page, files) {
      const known = find(owner.id, page.artifact)
      const hash = createHash('md5')
      // The path counts as well as the content, so a renamed file makes a new version. The order
      // of the files counts too.
      for (const { path, content } of files) hash.update(path).update(content)
      const md5 = hash.digest('hex')
      // The artifact's own address is left out, so after a take-down the same title leads back to
      // the old slug. Addresses of others stay taken even when their pages are gone.
      const taken = [...publications.all(), ...addresses.all()]
        .filter((one) => one.owner !== owner.id || one.artifact !== page.artifact)
        .map(({ slug }) => slug)
      // The order of the spreads decides: a known publication keeps its id, slug, versions and
      // tracking, the page replaces title and access, and `current` comes last so that the old
      // hash cannot win.
      const publication: Publication = {
        id: randomUUID(),
        owner: owner.id,
        organization: owner.activeOrganization,
        slug: freeName(slugOf(page.title) || 'page', taken),
        versions: [],
        tracking: true,
        ...known,
        ...page,
        current: md5,
      }
      const { slug, artifact } = publication
      // Nothing is awaited between reading the taken names and this call. An await in between
      // would let two publications choose the same slug.
      await addresses.put({ id: slug, slug, owner: owner.id, artifact })
      // The record still points to the old version while these are written, so readers do not meet
      // a half-written page.
      for (const { path, content } of files) {
        const file = await inside(join(homeOf(publication), md5), path)
        if (file) await writeWhole(file, content)
      }
      const version = { md5, title: page.title, publishedAt: new Date().toISOString() }
      // Content that was published before moves to the front instead of being listed twice:
      // publishing a again over [b, a] gives [a, b].
      const older = publication.versions.filter((one) => one.md5 !== md5)
      return publications.put({ ...publication, versions: [version, ...older] })
    },
    async said(publication) {
      const images = await packImages(imagesOf(publication))
      return { threads: discussions.of(publication.id).all(), images }
    },
    async takeDown(publication) {
      // The record goes first, so the page can no longer be found while the rest is removed.
      await publications.remove(({ id }) => id === publication.id)
      await visits.remove(ofPublication(publication))
      await discussions.of(publication.id).forget()
      await rm(homeOf(publication), { recursive: true, force: true })
    },
    file: (publication, path) => inside(join(homeOf(publication), publication.current), path),
    comments(publication, reader) {
      // Who follows them may lose the right to it meanwhile.
      const isMeant = (one: Thread) => {
        const now = publications.get(publication.id)
        // Without a reader nothing is held back, which is the owner's view.
        if (!reader) return true
        const account = accounts.get(reader.id)
        if (!now || !account || !isStillLetIn(now, account)) return false
        // Somebody who is let in but not known sees just the threads they take part in.
        return isKnownReader(now, account) || takesPart(account.id, one)
      }
      return discussions.of(publication.id, isMeant)
    },
    async takeOver(publication, { threads, images }) {
      // Pictures come before the threads, so no comment appears whose picture is still to be
      // written.
      await unpackImages(imagesOf(publication), images)
      await discussions.of(publication.id).takeOver(asList(threads) as readonly Thread[])
    },
    saveImage: (publication, name, bytes) => writeWhole(join(imagesOf(publication), name), bytes),
    image: (publication, name) => orIfMissing(readFile(join(imagesOf(publication), name)), null),
    visits: (publication) => visits.all().filter(ofPublication(publication)),
    visit: (id) => visits.get(id),
    saveVisit: (visit) => visits.put(visit),
    forgetVisits: (publication) => visits.remove(ofPublication(publication)),
  }
}
