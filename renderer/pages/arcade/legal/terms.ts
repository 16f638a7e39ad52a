export const TERMS_TEXT = `Terms of Service

Last updated: January 1, 2026

These Terms of Service ("Terms") are an agreement between you and Tasmery ("Tasmery", "we", "us"). They apply when you use:

(a) the websites on which we offer Verdile and Brisel (the "Sites"); and
(b) the Brisel desktop and web applications, the local server that they install, and the hosted service Verdile (together with the Sites, the "Service").

Please read them. If something is unclear, ask us before you go on.

Your agreement

By continuing past the first screen, by creating an account or by using the Service you agree to these Terms. If you do not agree, do not use the Service.

Who may use the Service

You must be at least 16 years old, and old enough to enter into this agreement where you live. If you use the Service for an organization, you confirm that you may bind it to these Terms, and "you" also means that organization.

What the Service does

Brisel lets you give tasks to an AI agent that works on your computer: it can read and write the files that you give it access to, run programs, use a browser and connect to services that you choose. It hands back pages, documents and apps.

Your account

Some features need an account. Keep your sign-in details to yourself, keep your details up to date, and tell us at once if somebody else uses your account. You can also use Brisel without an account, with the key of a model provider of your own.

Your license

We grant you a personal or business license, which is not exclusive and not transferable, to install and use the applications while these Terms apply. The rights that open-source licenses give you in their parts of the software stay as they are.

Model providers

The agent runs on models of third parties or on those that we manage. When you use a provider's key, your agreement with that provider applies to what you send it, and it charges you directly. We have no influence on its availability, its prices or its answers.

Connected services

You decide which services the agent may connect to, and you can take the access back at any time. You confirm that you may give it. The terms of those services apply to what happens there.

Your content

What you put into the Service and what the agent makes for you ("Content") is yours, as far as the law allows it and as between you and us. You give us only the permission that we need to run the Service for you, such as to store, send and show your Content.

What the agent produces

Answers of AI models can be wrong, incomplete or out of date, and others may get similar ones. Check what matters before you rely on it, publish it or act on it. The Service gives no legal, medical, tax or financial advice.

What the agent does

The agent acts on your behalf. Give it only the access that the task needs, look at the steps that it asks you to approve, and keep copies of important files.

What you may not do

You may not use the Service to break the law or the rights of others; to harm, deceive or harass people; to spread malicious software; to get into systems without permission; to work around limits or protections of the Service; or to send so many requests that others are affected.

Publishing and sharing

You decide what you publish or share, and with whom. What is public can be copied. We may take down published Content that breaks these Terms or the law, and tell you when we do.

Plans and payment

Parts of the Service cost money. Prices, allowances and taxes are shown before you buy. Subscriptions renew until you cancel them; a cancellation takes effect at the end of the period that is paid for. Credits are no money and cannot be paid out, unless the law says otherwise.

Trials and previews

Features that are marked as a preview may change, fail or end at any time. Please do not rely on them for important work.

Updates

The applications look for updates and install them, so that they stay safe and compatible. Where an update ends running tasks, we ask you first.

Our rights

The Service, its names and its design belong to Tasmery and its licensors. These Terms give you no rights in them beyond the license above.

Feedback

If you send us ideas, we may use them without owing you anything for it.

Privacy

Our Privacy Notice says what data we process and why. Organizations may sign a data processing agreement with us.

Ending the agreement

You may stop using the Service and delete your account whenever you like. We may suspend or end your access if you seriously or repeatedly break these Terms, or if the law demands it. We tell you beforehand where we can, and give you time to save your Content.

No warranty

We provide the Service with reasonable care, but "as is". As far as the law allows, we give no warranty that it is free of errors or always available, or that it serves a particular purpose.

Liability

We are liable without limit where the law says so, such as for intent, gross negligence and harm to people. Otherwise, as far as the law allows, we are not liable for indirect damage, lost profit or lost data, and our total liability is limited to what you paid us in the twelve months before the event.

Claims of others

If somebody makes a claim against us because you broke these Terms or the law, you cover the reasonable costs that follow from it.

Changes to these Terms

We may change these Terms. We tell you about important changes at least 30 days ahead, in the applications or by e-mail. If you go on using the Service afterwards, the new Terms apply.

Law and disputes

The law of the country in which Tasmery has its seat applies, without its rules on the conflict of laws. If you are a consumer, you keep the protection of the law of the country in which you live, and you may go to the courts there. Please write to us first: most things can be settled quickly.

Other provisions

If a part of these Terms does not hold, the rest does. If we do not enforce a right at once, we do not give it up. You may not pass this agreement on to others without our consent.

Contact

Tasmery
Legal department
E-mail: legal@verdile.example
Post: the address given in the imprint of verdile.example
`
