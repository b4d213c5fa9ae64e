import { ActivityIndicator, Modal, Text, View } from 'react-native';
import { sharedStyles } from '../theme/sharedStyles.ts';
import { colour, space, type } from '../theme/theme.ts';

interface Props {
  visible?: boolean;
  /** What is going on. */
  children: string;
  /** Without it the user waits to the end. */
  onBack?: () => void;
}

/** Over everything while something short runs that the user must wait for. */
export const BusyPopup = ({ visible = true, children, onBack }: Props) => (
  <Modal transparent visible={visible} animationType="fade" aria-label={children} onRequestClose={onBack}>
    <View style={sharedStyles.centeredView}>
      <View style={sharedStyles.modalView} aria-live="polite">
        <ActivityIndicator size={36} color={colour.primary} />
        <Text style={[type.body, { color: colour.background, textAlign: 'center', marginTop: space.l }]}>
          {children}
        </Text>
      </View>
    </View>
  </Modal>
);
