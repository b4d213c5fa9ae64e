/*
 * Combines a code editor, a console and the package manager around one Python workshop. Typed code
 * goes into the workshop's store and comes back as the editor's value, and a run puts its result
 * into the same store for the console. The workshop is opened when the screen mounts and closed
 * when it unmounts. While it reports being busy, a popup covers the screen and offers to stop the
 * work.
 */
import { useEffect, useRef, useState } from 'react';
import { type ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../../design/Button.tsx';
import { IconButton } from '../../../../design/IconButton.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, onPicture, space } from '../../../../design/theme.ts';
import { useCopy } from '../../../components/controls/useCopy.ts';
import { Body } from '../../../components/layout/Body.tsx';
import { DelayedRender } from '../../../components/layout/DelayedRender.tsx';
import { Header } from '../../../components/layout/Header.tsx';
import { Screen } from '../../../components/layout/Screen.tsx';
import { Section } from '../../../components/layout/Section.tsx';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { BusyPopup } from '../../../components/overlays/BusyPopup.tsx';
import { t } from '../../../i18n/translation.ts';
import { PythonWorkshop } from '../../../services/python/PythonWorkshop.ts';
import { CodeField } from './CodeField.tsx';
import { Console } from './Console.tsx';
import { PackageManager } from './PackageManager.tsx';

/** Shorter operations show no popup. */
const POPUP_DELAY_MS = 200;

export default function PythonAppScreen({ navigation }: ScreenProps<'PythonAppScreen'>) {
  const [workshop] = useState(() => new PythonWorkshop());
  // Reads the whole store, so any change in it redraws the screen, including each typed character.
  const { code, scriptOutput, busy } = useStore(workshop.state);
  const { isCopied, copy } = useCopy();
  const page = useRef<ScrollView>(null);
  // Holds the vertical position of the console section. It is a ref because a new layout need not
  // cause another render.
  const consoleTop = useRef(0);
  // The three calls are started in this order, but none waits for the one before it. Leaving the
  // screen closes the workshop even if they are still under way.
  useEffect(() => {
    workshop.open().catch(console.error);
    workshop.warmUp();
    void workshop.getInstalledPackages();
    return () => void workshop.close();
  }, [workshop]);

  // Scrolls only after the run has ended, so the user is taken to the finished output. If the user
  // has left by then, the page ref is null and the scroll is skipped.
  const run = async () => {
    await workshop.handleRunScript();
    page.current?.scrollTo({ y: consoleTop.current, animated: true });
  };
  // The popup is wrapped in a delay: work that ends after 150 ms removes it before it was ever
  // drawn, while work of 500 ms shows it after 200 ms. Going back from the popup calls the stop
  // function of the current work and does not leave the screen.
  return (
    <Screen picture="characters/niziiro_bg.jpg" cover={0.85}>
      <Header
        title={t('Python Interpreter')}
        text={t('Execute Python scripts and manage packages')}
        onBack={navigation.goBack}
      />
      <Body ref={page} keyboardShouldPersistTaps="handled">
        <View style={styles.section}>
          <View style={styles.head}>
            <Text as="heading" role="heading" aria-level={2} style={[onPicture, styles.title]}>
              {t('Editor')}
            </Text>
            <IconButton icon={isCopied ? 'ph:check' : 'ph:copy'} label="Copy" size={20} onPress={() => copy(code)} />
            <IconButton
              icon="ph:trash"
              label="Clear"
              size={20}
              color={colour.danger}
              onPress={() => void workshop.clear().catch(console.error)}
            />
            <Button onPress={run}>{`▶ ${t('Run')}`}</Button>
          </View>
          <CodeField
            value={code}
            onChangeText={(text) => workshop.write(text)}
            language="python"
            label={t('Editor')}
            placeholder={t('Write your python code here...')}
          />
        </View>
        <View
          onLayout={({ nativeEvent }) => {
            // The position is relative to the parent, so this view has to stay a direct child of
            // the scrolled content for the scroll after a run to land correctly.
            consoleTop.current = nativeEvent.layout.y;
          }}
        >
          <Section title={t('Console Output')}>
            <Console {...scriptOutput} />
          </Section>
        </View>
        <PackageManager workshop={workshop} />
      </Body>
      {busy ? (
        <DelayedRender delay={POPUP_DELAY_MS}>
          <BusyPopup onBack={busy.stop}>{busy.text}</BusyPopup>
        </DelayedRender>
      ) : null}
    </Screen>
  );
}

const styles = StyleSheet.create({
  section: { gap: 10 },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'flex-end', gap: space.xs },
  title: { flexGrow: 1 },
});
