/** What becomes of a choice in the directory. */
import { sharedTranslator } from '../../../../lib/i18n'
import type { ConnectorEntry } from '../../../api/connections/connectors'
import { startAppTask } from '../../../state/send/start-task'
import { tellUnsent } from '../../../state/send/tell-unsent'
import { comingSoonOffer, customConnectorPrompt } from '../../shell/connector-offers'
import { openComingSoon } from '../../shell/open-dialogs'
import { connectService } from '../connect-service'

/** The agent builds a connector, beginning with what the person looked for. */
export const buildConnector = (wanted = ''): void =>
  void startAppTask(customConnectorPrompt(wanted)).catch(tellUnsent)

/** A service that this build can't connect itself. */
export function offerDesktop(
  connector: ConnectorEntry,
  catalogue: readonly ConnectorEntry[],
  canBuild: boolean,
): void {
  const customMatch = catalogue.find(
    ({ id, custom }) => custom === true && id === `${connector.id}_custom`,
  )
  const offer = comingSoonOffer({
    connector,
    customMatch,
    canBuild: canBuild && Boolean(connector['api_key']),
    connect: () => customMatch && void connectService(customMatch),
    build: buildConnector,
  })
  void openComingSoon({
    feature: connector.label || sharedTranslator('app')('connect.thisConnector'),
    connectorId: connector.id,
    offer,
  })
}
