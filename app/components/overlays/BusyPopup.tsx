import { ActivityIndicator, Modal, Text, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { colour, space, type } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { sharedStyles } from '../theme/sharedStyles.ts';

interface Props {
  visible?: boolean;
  /** Status text. */
  children: string;
  /** Called by the button, Escape and the back button. Without it, the operation can't be cancelled. */
  onBack?: () => void;
  /** Label of the button. */
  way?: 'Stop' | 'Cancel';
}

/** Covers the screen during a short operation. */
export function BusyPopup({ visible = true, children, onBack, way = 'Stop' }: Props) {
  return (
    <Modal transparent visible={visible} animationType="fade" aria-label={children} onRequestClose={onBack}>
      <View style={sharedStyles.centeredView}>
        <View style={[sharedStyles.modalView, { gap: space.l }]} aria-live="polite">
          <ActivityIndicator size={36} color={colour.primary} />
          <Text style={[type.body, { color: colour.background, textAlign: 'center' }]}>{children}</Text>
          {onBack ? (
            <Button soft onPress={onBack}>
              {t(way)}
            </Button>
          ) : null}
        </View>
      </View>
    </Modal>
  );
}
