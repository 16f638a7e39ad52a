import type { DrivePickOptions, DrivePickResult, QuorlOrg } from '../../../shared/ipc-records'

/** Signs in a page that a hosted deployment serves. */
export interface WebSignIn {
  readonly getAccessToken: () => Promise<string | null>
  /** What went wrong as the page began. Null for who is signed in, and who didn't want to be. */
  readonly signInFailure: () => string | null
  readonly logout: () => Promise<void>
  readonly listWebOrganizations: () => Promise<
    | { readonly ok: true; readonly orgs: readonly QuorlOrg[]; readonly activeOrgId: string | null }
    | { readonly ok: false; readonly reason: string }
  >
  readonly switchWebOrganization: (organizationId: string) => Promise<
    | {
        readonly ok: true
        readonly activeOrgId: string | null
        readonly reloadRequired: boolean
        readonly clearTenantState: boolean
      }
    | {
        readonly ok: false
        readonly reason: string
        readonly reloadRequired?: boolean
        readonly clearTenantState?: boolean
      }
  >
}

/** Keeps a hosted page bound to the one organisation that it was loaded for. */
export interface OrganizationBoundary {
  readonly expectedOrganizationHeaders: (token: string) => Readonly<Record<string, string>>
  readonly handleOrganizationBoundaryResponse: (response: Response) => boolean
}

/** Picks files of a connected drive inside the page. */
export interface WebDrivePicker {
  readonly pickDriveFilesInPage: (options: DrivePickOptions) => Promise<DrivePickResult>
  readonly cancelDrivePickerInPage: () => void
}

interface WebModules {
  readonly signIn: () => Promise<WebSignIn>
  readonly boundary: () => Promise<OrganizationBoundary>
  readonly drivePicker: () => Promise<WebDrivePicker>
}

let modules: Partial<WebModules> = {}

/**
 * What only a hosted page needs stays out of the desktop's way: the page's entry names the modules,
 * and each is fetched when it is first used.
 */
export function provideWebModules(provided: Partial<WebModules>): void {
  modules = provided
}

/** Nothing where the page's entry named no such module, as in a page that is tried by itself. */
export async function loadWebModule<Name extends keyof WebModules>(
  name: Name,
): Promise<Awaited<ReturnType<WebModules[Name]>> | undefined> {
  return (await modules[name]?.()) as Awaited<ReturnType<WebModules[Name]>> | undefined
}
