import { ActivityIndicator, Modal, Text, View } from 'react-native';
import { Button } from '../controls/Button.tsx';
import { useTranslation } from '../text/Translation.tsx';
import { sharedStyles } from '../theme/sharedStyles.ts';
import { colour, space, type } from '../theme/theme.ts';

interface Props {
  visible?: boolean;
  /** What is going on. */
  children: string;
  /** The button, Escape and the back button. Without it the user waits to the end. */
  onBack?: () => void;
  /** What the button says. */
  way?: 'Stop' | 'Cancel';
}

/** Over everything while something short runs that the user must wait for. */
export function BusyPopup({ visible = true, children, onBack, way = 'Stop' }: Props) {
  const { t } = useTranslation();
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
