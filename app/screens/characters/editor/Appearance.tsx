/*
 * The part of the character editor for what the character looks like: a background, a chat
 * background, an animated background and expressions. Pictures come from the editor's state, and
 * selecting or clearing them goes through its pictures object. An animated background takes over
 * the expressions, so its presence decides what the last place shows.
 */
import { StyleSheet, View } from 'react-native';
import { space } from '../../../../design/theme.ts';
import { Card } from '../../../components/layout/Card.tsx';
import { Hint } from '../../../components/layout/Hint.tsx';
import { t } from '../../../i18n/translation.ts';
import { AnimatedBackgroundCard } from './AnimatedBackgroundCard.tsx';
import { imageSource } from './imageSource.ts';
import { PictureCard } from './PictureCard.tsx';
import { SmallButton } from './SmallButton.tsx';
import { useEditor, useEditorState } from './useEditor.ts';

/** The character's backgrounds and expressions. */
export function Appearance() {
  const { core, pictures } = useEditor();
  // The stored image is turned into something the card can display inside the selector, so the
  // rest of the component deals only with finished sources.
  const background = useEditorState((state) => imageSource(state.backgroundImage));
  const chatBackground = useEditorState((state) => imageSource(state.chatBackgroundImage));
  // Reduced to a yes or no, since it doesn't matter here which animation is set. If there is one,
  // a hint replaces the button for the expressions, so they can't be set from here.
  const isAnimated = useEditorState((state) => state.chatAnimatedBackgroundImage !== null);
  return (
    <>
      <View style={styles.pair}>
        <PictureCard
          title={t('Character Background')}
          subtitle={t('Main character background image')}
          source={background}
          onPress={() => void pictures.selectCharacterBgImage()}
          onRemove={() => pictures.clearCharacterBgImage()}
        />
        <PictureCard
          title={t('Chat Background')}
          subtitle={t('Image shown during chat')}
          source={chatBackground}
          onPress={() => void pictures.selectCharacterChatBgImage()}
          onRemove={() => pictures.clearCharacterChatBgImage()}
        />
      </View>
      <AnimatedBackgroundCard />
      {isAnimated ? (
        <Hint>{t("Your character's expressions are managed by your animated background.")}</Hint>
      ) : (
        <Card
          lead="ph:smiley"
          title={t('Expressions')}
          detail={t('Set different images for each expression')}
          end={
            <SmallButton onPress={() => core.state.setState({ showExpressionsDialog: true })}>{t('Set')}</SmallButton>
          }
        />
      )}
    </>
  );
}

/**
 * Lets the two picture cards move below each other when the row is too narrow.
 */
const styles = StyleSheet.create({ pair: { flexDirection: 'row', flexWrap: 'wrap', gap: space.m } });
