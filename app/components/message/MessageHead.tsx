import { type ComponentProps, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, space } from '../../../design/theme.ts';
import { DIRECT_APK } from '../../config/release.ts';
import { PRIVACY_POLICY_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import type { RecalledMemory } from '../../services/chat/context/contextSources.ts';
import { tell } from '../../services/utils/alerts.ts';
import { Portrait } from '../pictures/Portrait.tsx';

export interface MessageHeadProps {
  charName: string;
  userImg?: string | null;
  hideAvatar?: boolean;
  /** Undefined or null outside selection mode. */
  selected?: boolean | null;
  memory?: RecalledMemory | null;
  onViewMemory?: (memory: RecalledMemory) => void;
  lorebookContext?: string | null;
  onViewLorebookContext?: (context: string) => void;
  nonLocal?: boolean;
}

interface Props extends MessageHeadProps {
  /** The speaker and the first words. */
  beginning: string;
  withActions: boolean;
  isCopied: boolean;
  onCopy: () => void;
  onOpenMenu: (place: number) => void;
}

const tellNonLocal = () =>
  tell(
    'Data has left your device',
    "For various reasons, the contents of this message has left your device for processing. It has been uploaded to Veyra's servers. You can view what we do with non-local data here in our privacy policy: {{address}}",
    { address: PRIVACY_POLICY_URL },
  );

const tellFlagged = () =>
  tell(
    'Inappropriate content flagged',
    'Thank you for reporting inappropriate content to us. We will review this content and use it to improve our models to reduce the chance of this happening again.',
  );

/** Avatar, name, and icons for memory, documents and selection. */
export function MessageHead(props: Props) {
  const { charName, userImg, hideAvatar, selected, memory, lorebookContext, nonLocal, withActions, isCopied } = props;
  const { onViewMemory, onViewLorebookContext, onCopy, onOpenMenu } = props;
  return (
    <View style={styles.head}>
      {hideAvatar ? null : typeof selected === 'boolean' ? (
        <Icon
          name={selected ? 'ph:check-circle-fill' : 'ph:circle'}
          size={25}
          color={selected ? colour.good : colour.secondaryText}
        />
      ) : (
        <Portrait source={userImg} name={charName} size={25} />
      )}
      <Text as="strong" numberOfLines={1} style={[onPicture, styles.name]}>
        {charName}
      </Text>
      {memory ? (
        <HeadIcon
          icon="ph:brain"
          label="Recalled memory"
          color={colour.primary}
          onPress={() => onViewMemory?.(memory)}
        />
      ) : null}
      {lorebookContext ? (
        <HeadIcon
          icon="ph:book-open"
          label="Reference text"
          color={colour.good}
          onPress={() => onViewLorebookContext?.(lorebookContext)}
        />
      ) : null}
      {nonLocal ? (
        <HeadIcon icon="ph:lock-open" label="Data has left your device" color={colour.error} onPress={tellNonLocal} />
      ) : null}
      <View style={styles.gap} />
      {withActions ? (
        <>
          {DIRECT_APK ? null : <HeadIcon icon="ph:flag" label="Flag" color={colour.muted} onPress={tellFlagged} />}
          <HeadIcon
            icon={isCopied ? 'ph:check' : 'ph:copy'}
            label="Copy message"
            color={isCopied ? colour.good : colour.muted}
            onPress={onCopy}
          />
        </>
      ) : null}
      {withActions || typeof selected !== 'boolean' ? (
        <MenuIcon beginning={props.beginning} isSeen={withActions} onOpen={onOpenMenu} />
      ) : null}
    </View>
  );
}

interface MenuIconProps {
  beginning: string;
  isSeen: boolean;
  onOpen: (place: number) => void;
}

/** Opens the menu. It exists on each message for keyboards and screen readers, but is visible only where needed. */
function MenuIcon({ beginning, isSeen, onOpen }: MenuIconProps) {
  const [hasFocus, setFocus] = useState(false);
  const icon = useRef<View>(null);
  return (
    <HeadIcon
      ref={icon}
      icon="ph:dots-three"
      label={t('Message actions, {{message}}', { message: beginning })}
      size={20}
      color={colour.muted}
      // A key press has no position.
      onPress={() => icon.current?.measureInWindow((_x, y) => onOpen(y))}
      onFocus={() => setFocus(true)}
      onBlur={() => setFocus(false)}
      style={[styles.icon, !isSeen && !hasFocus && styles.unseen]}
    />
  );
}

const HeadIcon = (props: ComponentProps<typeof IconButton>) => <IconButton size={18} style={styles.icon} {...props} />;

// The touch areas of 36 by 44 overlap the lines above and below.
const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'center', minHeight: 25 },
  name: { flexShrink: 1, marginLeft: space.s },
  icon: { width: 36, height: 44, marginVertical: -10 },
  gap: { flex: 1 },
  unseen: { opacity: 0, pointerEvents: 'none' },
});
