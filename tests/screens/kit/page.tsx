/** The kit's pieces in their states, one below the other: hold a new one beside its neighbours. */
import '../../../screens/kit/look/look.css';
import { type ReactElement, type ReactNode, StrictMode, useState } from 'react';
import { createRoot } from 'react-dom/client';
import {
  AppShell,
  AskFirstButton,
  Button,
  Choices,
  CouldNotRead,
  Facts,
  Fold,
  FormMessage,
  Mark,
  ModalDialog,
  Notice,
  PageRail,
  Screen,
  SelectField,
  Status,
  Switch,
  Tabs,
  TextField,
  TickBox,
} from '../../../screens/kit/index.ts';

const nothing = () => {};
const INPUTS = [
  { id: '1', text: 'Chamber microphones (USB)' },
  { id: '2', text: 'Built-in microphone' },
];

function Kit(): ReactElement {
  const [open, setOpen] = useState('buttons');
  const tabs = [
    { id: 'buttons', title: 'Buttons', content: <Buttons /> },
    { id: 'fields', title: 'Fields', content: <Fields /> },
    { id: 'telling', title: 'Telling', content: <Telling /> },
  ];
  return (
    <AppShell
      councilTitle="Ferncombe Borough Council"
      pages={
        <PageRail
          pages={[
            { name: 'home', label: 'Home' },
            { name: 'about', label: 'About', atTheFoot: true },
          ]}
          open="home"
          onOpen={nothing}
          onOpenAgain={nothing}
        />
      }
      notices={<Notice role="status">News for every page</Notice>}
    >
      <Screen title="The kit" footer={<Button>Back</Button>}>
        <Tabs label="Pieces" tabs={tabs} selected={open} onChange={setOpen} />
      </Screen>
    </AppShell>
  );
}

function Buttons(): ReactElement {
  const [hasDialog, setDialog] = useState(false);
  return (
    <div className="parts">
      <Piece name="Button">
        <div className="buttons">
          <Button variant="primary">Primary</Button>
          <Button>Secondary</Button>
          <Button variant="danger">Danger</Button>
          <Button variant="quiet">Quiet</Button>
          <Button variant="primary" isPending>
            Pending…
          </Button>
          <Button isDisabled>Disabled</Button>
          <Button size="live">Live</Button>
        </div>
      </Piece>
      <Piece name="AskFirstButton">
        <AskFirstButton
          ask="Delete"
          alreadyAsked
          question="Delete this meeting? It cannot be undone."
          yes="Delete it"
          no="Keep it"
          onYes={nothing}
        />
      </Piece>
      <Piece name="Fold">
        <div>
          <Fold line="9 agenda items">Apologies for absence</Fold>
        </div>
      </Piece>
      <Piece name="ModalDialog">
        <div>
          <Button onPress={() => setDialog(true)}>Open a dialog</Button>
        </div>
        {hasDialog && (
          <ModalDialog title="Go live with Full Council?" onClose={() => setDialog(false)}>
            <Facts facts={[['Public broadcast', 'On']]} />
            <div className="buttons">
              <Button onPress={() => setDialog(false)}>Cancel</Button>
              <Button variant="primary">Go live now</Button>
            </div>
          </ModalDialog>
        )}
      </Piece>
    </div>
  );
}

function Fields(): ReactElement {
  const [input, setInput] = useState<string | null>('1');
  const [isOn, setOn] = useState(true);
  return (
    <div className="tools tools--two">
      <Piece name="TextField">
        <TextField label="Name" description="As it is shown to listeners." value="" />
        <TextField label="Code" monospace plainText value="qX7w2Lr9" />
        <TextField label="Day" value="31/02/2026" errorMessage="There is no such day." />
        <TextField label="What is wrong" rows={3} value="" />
        <TextField label="Not now" value="Cannot be changed" isDisabled />
      </Piece>
      <Piece name="The others">
        <SelectField label="Microphone" choices={INPUTS} selected={input} onChange={setInput} />
        <Choices label="In a column" choices={INPUTS} selected={input} onChange={setInput} />
        <Choices
          label="Across"
          across
          choices={['Unlisted', 'Public', 'Private'].map((text) => ({ id: text, text }))}
          selected="Unlisted"
          onChange={nothing}
        />
        <TickBox isSelected={isOn} onChange={setOn}>
          0:45:10 to 0:47:25
        </TickBox>
        <Switch
          label="Public broadcast"
          description="On, anyone can listen."
          isSelected={isOn}
          onChange={setOn}
          status="Telling Ondraval…"
        />
        <Switch
          label="Transcription"
          isSelected={false}
          onChange={nothing}
          isDisabled
          hasFailed
          status="Ondraval cannot be reached."
        />
      </Piece>
    </div>
  );
}

function Telling(): ReactElement {
  return (
    <div className="parts">
      <Piece name="By gravity">
        <Status>Getting the council's meetings…</Status>
        <Notice>News</Notice>
        <Notice gravity="warning">A warning</Notice>
        <FormMessage message="A failure" />
        <p>
          <Mark mark="tick" /> <Mark mark="warning" /> <Mark mark="waiting" />
        </p>
      </Piece>
      <Piece name="In the place of what could not be read">
        <CouldNotRead message="Ondraval cannot be reached." onTryAgain={nothing} />
      </Piece>
    </div>
  );
}

function Piece({ name, children }: { name: string; children: ReactNode }): ReactElement {
  return (
    <section aria-label={name}>
      <h2>{name}</h2>
      {children}
    </section>
  );
}

const page = document.getElementById('page');
if (page) {
  createRoot(page).render(
    <StrictMode>
      <Kit />
    </StrictMode>,
  );
}
