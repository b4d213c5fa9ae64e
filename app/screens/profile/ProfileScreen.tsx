/*
 * Lets the user edit a name, a description and a picture, all held as pending changes in a Profile
 * until they are saved. Opening happens once per mount, while reading and closing follow the
 * screen's focus. The fields show what shownPersona derives from the state and send edits back
 * through change, so text makes a round trip through the store. A successful save leaves the
 * screen. The character impressions and a privacy note stand below the fields.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onFill, radius, shade, space } from '../../../design/theme.ts';
import { ModernInput } from '../../components/controls/ModernInput.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { Glow } from '../../components/pictures/Glow.tsx';
import { Gradient } from '../../components/pictures/Gradient.tsx';
import { ProfilePicture } from '../../components/pictures/ProfilePicture.tsx';
import { t } from '../../i18n/translation.ts';
import { Profile, shownPersona } from '../../services/profile/Profile.ts';
import { ImpressionsSection } from './ImpressionsSection.tsx';

/**
 * Shown once a profile was saved before and the pending changes contain a name. The test is
 * against undefined, so a name cleared to an empty string also brings up the warning.
 */
const NAME_WARNING =
  'Changing your name will cause mass-hallucinations if you have Long-Term Memory enabled. If you do change your username, please re-install the Long-Term Memory app. This will remove all memories.';

/** Edits the user's default persona. */
export default function ProfileScreen({ navigation }: ScreenProps<'ProfileScreen'>) {
  // One Profile per mount, so unsaved edits outlive redraws and end with the screen.
  const [profile] = useState(() => new Profile());
  const state = useStore(profile.state);
  // Declared before the focus effect, so on the first showing open is called ahead of read. Its
  // result is not awaited, so read does not wait for it to finish.
  useEffect(() => void profile.open(), [profile]);
  // The callback must keep its identity between renders. A new one on each render would make
  // useFocusEffect close and read the profile again after each keystroke.
  useFocusEffect(
    useCallback(() => {
      // Runs on each return to this screen as well, for example from the inference settings, where
      // personas can also be edited.
      void profile.read();
      // Called when the screen loses focus, not just when it is removed. The same Profile may
      // therefore be read again after it was closed.
      return () => void profile.close();
    }, [profile]),
  );
  // The inputs are controlled by these values, so text typed into them appears once change has
  // updated the state.
  const { name, desc, profileImg } = shownPersona(state);
  const { isLoaded, isSavedBefore, isSaving, usesCloud, changes } = state;
  // Shared state marks the saving: isSaving disables the button meanwhile, which keeps a second
  // press from starting another save.
  const save = async () => {
    // A falsy result keeps the screen open, so the user does not lose sight of what they typed.
    if (await profile.save()) navigation.goBack();
  };
  // The fields wait for isLoaded, so nobody types into blanks that are about to be filled. The
  // default background waits too: before loading, a missing picture does not yet mean that the
  // user has none, and the wrong background could flash up.
  return (
    <Screen picture={isLoaded && !profileImg ? 'characters/veyra_bg.jpg' : null}>
      {profileImg ? (
        <View style={styles.light}>
          <Glow source={profileImg} />
          <Gradient colors={DUSK} style={StyleSheet.absoluteFill} />
        </View>
      ) : null}
      <Header hidesTitle title={t('Edit Profile')} onBack={navigation.goBack}>
        <Press aria-label={t('Save')} aria-busy={isSaving} disabled={isSaving} onPress={save} style={styles.save}>
          {isSaving ? (
            <ActivityIndicator size={20} color={colour.text} />
          ) : (
            <Text as="strong" style={onFill}>
              {t('Save')}
            </Text>
          )}
        </Press>
      </Header>
      {isLoaded ? (
        <Body>
          <ProfilePicture
            picture={profileImg}
            invitation="Add a picture of yourself"
            onSelect={() => void profile.selectPicture()}
            onRemove={() => profile.change({ profileImg: null })}
          />
          <View style={styles.fields}>
            <ModernInput
              label={t('Name')}
              placeholder={t('Enter name')}
              value={name}
              onChangeText={(text) => profile.change({ name: text })}
              error={isSavedBefore && changes.name !== undefined ? NAME_WARNING : null}
              {...card}
            />
            <ModernInput
              label={t('A little bit about me...')}
              placeholder={t('Write a short description of yourself to help get Veyra to get to know you!')}
              multiline
              value={desc}
              onChangeText={(text) => profile.change({ desc: text })}
              {...card}
            />
          </View>
          <ImpressionsSection />
          <PrivacyNote usesCloud={usesCloud} onOpen={() => navigation.navigate('InferenceSettingsScreen')} />
        </Body>
      ) : null}
    </Screen>
  );
}

/**
 * The wording depends on where messages go: with a cloud engine the note says that name and
 * description travel along, otherwise that they stay on the device. The closing sentence about
 * further personas appears in both cases. Its link is a Text nested in a Text, which lets it flow
 * and wrap within the sentence.
 */
function PrivacyNote({ usesCloud, onOpen }: { usesCloud: boolean; onOpen: () => void }) {
  return (
    <View style={styles.note}>
      {usesCloud ? (
        <Text as="note">
          {t(
            'Your name and description go with your messages to the service that you have chosen as engine, so that Veyra can call you by your name and get to know you a little better.',
          )}
        </Text>
      ) : (
        <>
          <Text as="note">{t('All information entered here stays on your device. It is not sent anywhere.')}</Text>
          <Text as="note">
            {t(
              'These information are given to Veyra (which also only runs on your device) so she can call you by your name and get to know you a little better.',
            )}
          </Text>
        </>
      )}
      <Text as="note">
        {`${t('This is your default persona, you can add/edit more in the')} `}
        <Text as="note" role="link" onPress={onOpen} style={styles.link}>
          {t('Inference Settings')}
        </Text>
        {` ${t('app.')}`}
      </Text>
    </View>
  );
}

/**
 * Spread into both inputs as props. The bottom margin is zero because the surrounding view already
 * spaces them with its gap.
 */
const card = { backgroundColor: colour.thinGlass, containerStyle: { marginBottom: 0 } };
/**
 * Colour stops of the veil over the user's picture. The second carries its position in the string,
 * at 45% of the gradient's length, and the last is the page background, so the picture fades out
 * without a hard edge.
 */
const DUSK = [shade(0.35), `${shade(0.55)} 45%`, colour.background];

/**
 * The light layer is positioned absolutely, so its height of 610 takes no room from the header and
 * the fields. It is drawn before them and therefore lies behind.
 */
const styles = StyleSheet.create({
  light: { position: 'absolute', top: 0, left: 0, right: 0, height: 610 },
  save: {
    minWidth: 76,
    minHeight: 36,
    alignItems: 'center',
    justifyContent: 'center',
    alignSelf: 'flex-start',
    marginTop: space.xs,
    marginRight: 10,
    paddingHorizontal: space.l,
    paddingVertical: space.s,
    borderRadius: radius.full,
    backgroundColor: colour.primary,
  },
  fields: { gap: space.m },
  note: { gap: space.l },
  link: { color: colour.link, textDecorationLine: 'underline' },
});
