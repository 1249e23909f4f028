import type { ReactElement, ReactNode } from 'react';
import { Dialog } from 'react-aria-components/Dialog';
import { Heading } from 'react-aria-components/Heading';
import { Modal, ModalOverlay } from 'react-aria-components/Modal';
import './dialog.css';

export type ModalDialogProps = {
  title: string;
  children: ReactNode;
  /** On Escape. Without it, only the buttons inside answer. */
  onClose?: () => void;
  /** On a press beside it too. */
  closesOutside?: boolean;
  /** The ids of what is read with the title. */
  describedBy?: string;
};

/** Over everything else, and holding the focus, for as long as it is drawn. */
export function ModalDialog(props: ModalDialogProps): ReactElement {
  const { title, children, onClose, closesOutside = false, describedBy } = props;
  return (
    <ModalOverlay
      className="backdrop"
      isOpen
      isDismissable={closesOutside}
      isKeyboardDismissDisabled={onClose === undefined}
      onOpenChange={(isOpen) => !isOpen && onClose?.()}
    >
      <Modal className="dialog__place">
        <Dialog className="dialog" {...(describedBy && { 'aria-describedby': describedBy })}>
          <Heading slot="title" level={2}>
            {title}
          </Heading>
          {children}
        </Dialog>
      </Modal>
    </ModalOverlay>
  );
}
