/*
 * Offers the ways to add an engine: a local file, a cloud model, or a server of the user's own.
 * The dialog keeps no state and only reports the choice through its callbacks. A local file asks
 * for a second decision, so its card carries two actions that call `onPickFile` with true or
 * false, while the other cards react to a press as a whole. The cloud card is left out when
 * `VEYRA_API_URL` is empty.
 */
import { StyleSheet, View } from 'react-native';
import { Dialog } from '../../../design/Dialog.tsx';
import { space } from '../../../design/theme.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import type { EndpointKind } from '../../services/engines/EngineSettings.ts';
import { CardAction, ChoiceCard } from './ChoiceCard.tsx';
import { EngineIcon } from './EngineIcon.tsx';

/**
 * The kind does three jobs below: it is the React key, the engine of the icon and the argument of
 * `onAddEndpoint`. The cards appear in this order.
 */
const SERVICES: [kind: EndpointKind, title: string, text: string][] = [
  ['openai', 'OpenAI API', 'Any compatible OpenAI API backend'],
  ['claude', 'Claude API', 'Use your own Claude API key'],
  ['cohere', 'Cohere API', 'Use your own Cohere API key'],
];

interface Props {
  visible: boolean;
  /**
   * Called only when the dialog itself is dismissed. A choice doesn't call it, so the owner has to
   * close the dialog in its handlers.
   */
  onClose: () => void;
  /** `internal`: the file is copied into the app's storage. */
  onPickFile: (internal: boolean) => void;
  onAddEndpoint: (kind: EndpointKind) => void;
  onPickCloudModel: () => void;
}

export function EngineChooser({ visible, onClose, onPickFile, onAddEndpoint, onPickCloudModel }: Props) {
  return (
    <Dialog icon="ph:brain" title={t('Choose an inference engine')} visible={visible} onClose={onClose}>
      <View style={styles.list}>
        <ChoiceCard picture={<EngineIcon engine="local" />} title={t('Pick a Local File')} lines={[t('GGUF or PTE')]}>
          <CardAction main icon="ph:folder-open" onPress={() => onPickFile(true)}>
            {t('Internal Storage')}
          </CardAction>
          <CardAction main icon="ph:link" onPress={() => onPickFile(false)}>
            {t('SD Card')}
          </CardAction>
        </ChoiceCard>
        {VEYRA_API_URL ? (
          <ChoiceCard
            picture={<EngineIcon engine="veyra-cloud" />}
            title={t('Veyra Cloud')}
            lines={[t('Veyra provided cloud models')]}
            onPress={onPickCloudModel}
          />
        ) : null}
        {SERVICES.map(([kind, title, text]) => (
          <ChoiceCard
            key={kind}
            picture={<EngineIcon engine={kind} />}
            title={t(title)}
            lines={[t(text)]}
            onPress={() => onAddEndpoint(kind)}
          />
        ))}
      </View>
    </Dialog>
  );
}

const styles = StyleSheet.create({ list: { gap: space.s } });
