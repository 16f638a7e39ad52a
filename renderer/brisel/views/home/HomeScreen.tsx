import { useTexts } from '../../../lib/i18n'
import { OrbitMark } from '../../../ui'
import { Composer } from '../../components/composer/Composer'
import type { HomeScreenProps } from './home-props'
import './home.css'

export type * from './home-props'

/** Where a new task begins. */
export function HomeScreen(props: HomeScreenProps) {
  const t = useTexts('shell')
  return (
    <div className="home">
      <div className="home-column">
        <h1 className="home-greeting-row">
          <span className="home-orb">
            <OrbitMark size={42} />
          </span>
          {props.greeting || t('home.greetingFallback')}
        </h1>
        <Composer
          {...props}
          sendsMeta
          onSend={(text, meta) => props.onSend(text, { ...meta })}
          onTypingChange={(typing) => typing && props.onComposeTask?.()}
        />
      </div>
    </div>
  )
}
